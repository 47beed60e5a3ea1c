// A card with a title that comes in: node cli/velk.mjs node.insert --parentId SCENE --code cli/examples/title.jsx
import { ColorStop, Group, LinearGradientPaint, Rect, Text } from "velk-host:@velk/jsx";

export default () => (
  <Group name="Title" x={80} y={80} end={4}>
    <Rect
      width={640}
      height={200}
      cornerRadius={24}
      opacity={[
        { time: 0, value: 0 },
        { time: 0.5, value: 1 },
      ]}
    >
      <LinearGradientPaint>
        <ColorStop offset={0} color="tomato" />
        <ColorStop offset={1} color="gold" />
      </LinearGradientPaint>
    </Rect>
    <Text x={40} y={60} fontSize={64} fontWeight="bold" animations={[{ type: "slide-up", duration: 0.5 }]}>
      Harbour lights
    </Text>
  </Group>
);
