import type { ReactElement } from "react";
import { ResponsiveContainer } from "recharts";

interface PlotProps {
  label: string;
  height: number;
  /** With "figure", screen readers can also read the content. With "img", they only read the label. */
  role?: "img" | "figure";
  children: ReactElement;
}

/**
 * The frame of a chart. It sets the chart's height and its name for screen readers, and fills the available
 * width.
 */
export const Plot = ({ label, height, role = "img", children }: PlotProps) => (
  // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles take a name
  <div role={role} aria-label={label} className="min-w-0">
    <ResponsiveContainer width="100%" height={height}>
      {children}
    </ResponsiveContainer>
  </div>
);
