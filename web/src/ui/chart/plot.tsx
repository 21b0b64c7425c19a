import type { ReactElement } from "react";
import { ResponsiveContainer } from "recharts";

interface PlotProps {
  label: string;
  height: number;
  /** A figure's content can be reached by assistive technology; a picture is only its label. */
  role?: "img" | "figure";
  children: ReactElement;
}

/** The room of a chart: as wide as its place. */
export const Plot = ({ label, height, role = "img", children }: PlotProps) => (
  // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles take a name
  <div role={role} aria-label={label} className="min-w-0">
    <ResponsiveContainer width="100%" height={height}>
      {children}
    </ResponsiveContainer>
  </div>
);
