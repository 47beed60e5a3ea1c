// A scene that goes on counting, also in its film: node cli/velk.mjs mount --code cli/examples/clock.jsx
import { Rect, Text, useTicker } from "velk-host:@velk/jsx";

export default () => {
  const now = useTicker();
  return (
    <Rect scene="clock" width={1280} height={720} fill="#0b1d2a" end={4}>
      <Rect x={0} y={620} height={100} width={Math.round((now.time / 4) * 1280)} fill="tomato" />
      <Text x={80} y={200} fontSize={240} fontWeight="bold" fill="#ffffff">
        {now.time.toFixed(1)}
      </Text>
    </Rect>
  );
};
