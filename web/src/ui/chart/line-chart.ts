/** Lines whose tooltip follows the axis; `chart-style.tsx` has their look. */
export { LineChart } from "recharts";
