import { useQuery } from "@tanstack/react-query";
import { createContext, type ReactNode, useContext } from "react";
import { type DataMode, resolveDataMode, useDataMode } from "#core/api/data-mode.ts";
import { type DataPlane, PLANES } from "#core/api/plane.ts";
import { keepaStatusQuery } from "#core/api/queries.ts";
import { useOptionalAuth } from "#core/session/use-optional-auth.ts";
import { SegmentSwitch } from "../controls/segment-switch.tsx";
import { mergeClasses } from "../merge-classes.ts";
import type { PlaneCount } from "./record-planes.ts";

/** The source of some data: Amazon, Keepa or both. */
export type PlaneSource = DataPlane | "both";

export const PLANE_LABELS: Record<PlaneSource, string> = {
  amazon: "Amazon",
  keepa: "Keepa",
  both: "Amazon and Keepa",
};

/** The data source of the current page, set by the frame. */
export const PagePlaneContext = createContext<PlaneSource | undefined>(undefined);
export const usePagePlane = () => useContext(PagePlaneContext);

interface PlaneProps {
  plane: PlaneSource;
  /** Whether to show the source. It is usually clear from the context, so it is hidden by default. */
  essential?: boolean;
  className?: string;
}

/** A dot for Amazon, a ring for Keepa, and half of each for both. */
export const PlaneDot = ({ plane, essential, className }: PlaneProps) =>
  essential ? (
    <svg
      viewBox="0 0 10 10"
      aria-hidden="true"
      fill="none"
      className={mergeClasses("size-2 shrink-0 [stroke-width:1.6] aura:[stroke-width:2]", className)}
    >
      {plane === "amazon" && <circle cx="5" cy="5" r="4.5" className="fill-info" />}
      {plane === "keepa" && <circle cx="5" cy="5" r="3.7" className="stroke-notable" />}
      {plane === "both" && (
        <>
          <path d="M5 .5a4.5 4.5 0 0 0 0 9z" className="fill-info" />
          <path d="M5 1.3a3.7 3.7 0 0 1 0 7.4" className="stroke-notable" />
        </>
      )}
    </svg>
  ) : null;

interface PlaneMarkProps extends PlaneProps {
  /** The text beside the dot. Pass true to show the name of the source. */
  label?: boolean | string;
  /** Hides the mark from screen readers, if the text beside it already names the source. */
  decorative?: boolean;
}

/** Shows a dot that identifies where the data came from, with an optional label. */
export const PlaneMark = ({
  plane,
  label = false,
  decorative = false,
  essential,
  className,
}: PlaneMarkProps) =>
  essential ? (
    <span
      data-slot="plane-mark"
      aria-hidden={decorative || undefined}
      className={mergeClasses(
        "inline-flex items-center gap-1.5 whitespace-nowrap text-ink-2 text-label",
        className,
      )}
    >
      <PlaneDot plane={plane} essential />
      {label === true ? PLANE_LABELS[plane] : label}
      {!label && !decorative && <span className="sr-only">{PLANE_LABELS[plane]} data</span>}
    </span>
  ) : null;

/** A line that names the source of the data in a block. */
export const PlaneNote = ({
  plane,
  essential,
  className,
  children,
}: PlaneProps & { children?: ReactNode }) =>
  essential ? (
    <p
      data-slot="plane-note"
      className={mergeClasses(
        "flex items-center gap-1.5 text-ink-3 text-label [[data-slot=panel]>&]:px-panel [[data-slot=panel]>&]:py-2",
        className,
      )}
    >
      <PlaneDot plane={plane} essential />
      {children ?? `${PLANE_LABELS[plane]} data`}
    </p>
  ) : null;

const AMAZON_TEXTS: Record<DataMode, string> = {
  live: "Amazon: connected",
  demo: "Sample data (Demo Workspace)",
  setup: "Amazon: not connected",
  connecting: "Amazon: connecting",
};

const KEEPA_TEXTS = {
  on: "Keepa: on",
  off: "Keepa: off",
  checking: "Keepa: checking",
  unknown: "Keepa: couldn't check",
};

/** Returns whether the Amazon account is connected and whether Keepa is on, with a description of each. */
export function usePlaneStatus() {
  const mode = useDataMode();
  const amazon = resolveDataMode(mode, useOptionalAuth()?.me?.data_mode) ?? "setup";
  const { data, isError } = useQuery({
    ...keepaStatusQuery,
    staleTime: 300_000,
    retry: false,
  });
  let keepa: keyof typeof KEEPA_TEXTS = "checking";
  if (isError) keepa = "unknown";
  else if (data) keepa = data.available ? "on" : "off";
  return { amazon, amazonText: AMAZON_TEXTS[amazon], keepa, keepaText: KEEPA_TEXTS[keepa] } as const;
}

interface PlaneSwitchProps {
  value: DataPlane;
  onChange: (plane: DataPlane) => void;
  /** The name for screen readers. */
  label: string;
  labels?: Partial<Record<DataPlane, ReactNode>>;
  /** The number of items from each source, shown after its name. */
  counts?: Record<DataPlane, PlaneCount>;
  order?: readonly DataPlane[];
  className?: string;
}

/** Returns the name of a list with products from this source. */
export const formatResearchLabel = (plane: PlaneSource) => `${PLANE_LABELS[plane]} research`;

/** Lets the user switch a page between Amazon and Keepa data. */
export function PlaneSwitch({
  value,
  onChange,
  label,
  labels = {},
  counts,
  order = PLANES,
  className,
}: PlaneSwitchProps) {
  const options = order.map((plane) => ({
    value: plane,
    label: (
      <>
        {labels[plane] ?? formatResearchLabel(plane)}
        {counts?.[plane] !== undefined && ` · ${counts[plane] ?? "couldn't load"}`}
      </>
    ),
    className:
      plane === "amazon" ? "aura:data-[state=active]:text-info" : "aura:data-[state=active]:text-notable",
  }));
  return (
    <SegmentSwitch label={label} options={options} value={value} onChange={onChange} className={className} />
  );
}
