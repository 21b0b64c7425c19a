import type { ReactNode } from "react";
import { UnknownValue } from "#ui/explain.tsx";
import { StatCell } from "#ui/stat-grid.tsx";

interface FactProps {
  label: string;
  value: ReactNode;
  /** Why there is no value. */
  unknown?: string;
  detail?: ReactNode;
}

/** A figure of a summary, or the reason for its absence. */
export const Fact = ({ label, value, unknown, detail }: FactProps) => (
  <StatCell label={label} detail={detail}>
    {value ?? <UnknownValue why={unknown} />}
  </StatCell>
);
