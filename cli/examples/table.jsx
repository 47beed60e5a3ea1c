// A table of the page on a layer: node cli/velk.mjs node.insert --parentId SCENE --code cli/examples/table.jsx

import { Html } from "velk-host:@velk/jsx";
import { For } from "velk-host:solid-js";

/**
 * One row per entry and one cell per text, in this order; the table has no head, so a further
 * column takes just a further text in the rows.
 */
const TIDES = [
  ["Monday", "06:12", "1.4 m"],
  ["Tuesday", "07:03", "1.6 m"],
  ["Wednesday", "07:55", "1.7 m"],
];

/**
 * The table fills the 640 by 280 layer through its 100% sizes. The style shades even rows, here
 * Tuesday.
 */
export default () => (
  <Html name="Tides" x={80} y={60} width={640} height={280}>
    <style>
      {
        "td { padding: 14px 24px; border-bottom: 2px solid #2a6f97 } tr:nth-child(even) { background: #d6ecf5 }"
      }
    </style>
    <table
      style={{
        width: "100%",
        height: "100%",
        "border-collapse": "collapse",
        font: "28px sans-serif",
        background: "white",
      }}
    >
      <tbody>
        <For each={TIDES}>
          {(row) => (
            <tr>
              <For each={row}>{(cell) => <td>{cell}</td>}</For>
            </tr>
          )}
        </For>
      </tbody>
    </table>
  </Html>
);
