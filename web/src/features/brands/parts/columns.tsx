import type { ReactNode } from "react";
import { EntityImage, EntityThumb, TwoLineCell, ValueOrUnknown } from "#features/sellers/entity-parts.tsx";
import { OpportunityScoreBadge } from "#features/sellers/opportunity-score.tsx";
import { NameLink } from "#ui/controls/name-link.tsx";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { PanelBody } from "#ui/page/panel.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";

type Heading = string | readonly [main: string, sub: string];

/** Returns the column options for a heading of one or two lines. */
export function createHeading(heading: Heading) {
  const [main, sub] = typeof heading === "string" ? [heading] : heading;
  return {
    id: sub ? `${main} ${sub}` : main,
    label: main,
    headerClassName: "py-1 align-top",
    header: (
      <span className="block min-h-7 py-1 text-left leading-tight in-data-numeric:text-right">
        {main} {sub && <span className="mt-0.5 block font-normal text-meta leading-tight">{sub}</span>}
      </span>
    ),
  };
}

interface FigureColumnOptions<Row> {
  /** Explains the text "Unknown". */
  unknownReason?: string | ((row: Row) => string);
  getSecondLine?: (row: Row) => ReactNode;
}

/** Shows a right-aligned figure. */
export const createFigureColumn = <Row,>(
  heading: Heading,
  getText: (row: Row) => string,
  { unknownReason, getSecondLine }: FigureColumnOptions<Row> = {},
): DataTableColumn<Row> => ({
  ...createHeading(heading),
  numeric: true,
  cell: (row) => (
    <TwoLineCell
      main={
        <ValueOrUnknown
          v={getText(row)}
          reason={typeof unknownReason === "function" ? unknownReason(row) : unknownReason}
        />
      }
      sub={getSecondLine?.(row)}
    />
  ),
});

export const OPPORTUNITY_COLUMN: DataTableColumn<{ opportunity: number | null }> = {
  ...createHeading("Opportunity"),
  numeric: true,
  cell: ({ opportunity }) => <OpportunityScoreBadge score={opportunity} />,
};

/** The name column fills the remaining width and truncates its text. */
export const NAME_COLUMN = {
  className: "w-full min-w-64 max-w-0 in-data-snug:w-1/4 in-data-snug:min-w-40",
  sticky: "start",
} as const;

/** Hides a column in narrow tables, to make room for more important ones. */
export const hideInNarrowTable = <Row,>(column: DataTableColumn<Row>): DataTableColumn<Row> => ({
  ...column,
  priority: "medium",
});

interface NameProps {
  name: string;
  href: string;
}

export const TruncatedNameLink = ({ name, href, lines = 1 }: NameProps & { lines?: 1 | 2 }) => (
  <NameLink
    href={href}
    title={name}
    className={lines === 2 ? "line-clamp-2 whitespace-normal leading-tight" : undefined}
  >
    {lines === 2 ? name : <OneLineTitle>{name}</OneLineTitle>}
  </NameLink>
);

export const NameWithImage = ({
  image,
  sub,
  lines,
  ...linkProps
}: NameProps & { image?: string | null; sub: ReactNode; lines?: 1 | 2 }) => (
  <span className="flex items-center gap-2.5">
    <EntityThumb src={image} alt={linkProps.name} />
    <TwoLineCell main={<TruncatedNameLink {...linkProps} lines={lines} />} sub={sub} />
  </span>
);

/** Shown for a brand without an image. The sleek layout leaves it out. */
export const BrandInitial = ({ name, size = 32 }: { name: string; size?: number }) => (
  <span className="sleek:hidden">
    <EntityImage name={name} size={size} />
  </span>
);

export const BrandName = (linkProps: NameProps) => (
  <span className="flex items-center gap-2.5">
    <BrandInitial name={linkProps.name} />
    <TruncatedNameLink {...linkProps} />
  </span>
);

/** Text above a table, or instead of one, in a `flush` panel. It has its own padding, because the panel has none. */
export const PanelNote = ({ children }: { children: ReactNode }) => (
  <PanelBody>
    <p className="text-copy text-ink-2">{children}</p>
  </PanelBody>
);
