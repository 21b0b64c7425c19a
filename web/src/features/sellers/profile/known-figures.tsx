/*
 * Lays out labelled figures in a grid and leaves out those without a value, so callers can list
 * every candidate and let missing data drop out.
 */
import type { ComponentProps, ReactNode } from "react";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";

interface Figure extends Pick<ComponentProps<typeof StatCell>, "hint" | "detail" | "size"> {
  label: string;
  value: ReactNode;
}

export function KnownFigures({ cols, figures }: { cols: 2 | 4; figures: (Figure | false)[] }) {
  // The first filter removes entries a caller switched off with a condition, which also makes
  // reading value possible in the second. That one drops any falsy value, including a bare number
  // 0, so a zero must arrive as text to be shown. Labels serve as keys and must be unique.
  const knownFigures = figures.filter((figure) => figure !== false).filter(({ value }) => value);
  return (
    knownFigures.length > 0 && (
      <StatGrid
        cols={cols}
        className="gap-x-4 @xl:data-[cols=4]:grid-cols-[repeat(4,auto)] [&_dt>span]:whitespace-normal"
      >
        {knownFigures.map(({ value, ...cellProps }) => (
          <StatCell key={cellProps.label} {...cellProps}>
            {value}
          </StatCell>
        ))}
      </StatGrid>
    )
  );
}
