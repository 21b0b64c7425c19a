import { FiguresSkeleton, LoadingBlock, TableSkeleton } from "#ui/status/loading.tsx";
import { BRAND_HEADER } from "./brand-score.tsx";

/** A placeholder for either view of a brand while it loads. */
export const ViewSkeleton = ({ rows }: { rows: number }) => (
  <div aria-busy="true" className="grid gap-4">
    {BRAND_HEADER.hasFigures && <FiguresSkeleton />}
    <div className="grid grid-cols-[1fr_2fr] gap-4">
      <LoadingBlock className="h-64" />
      <TableSkeleton rows={rows} />
    </div>
  </div>
);
