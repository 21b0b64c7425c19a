import type { ComponentProps, ReactNode } from "react";
import type { DataPlane } from "#core/api/records/common.ts";
import type { KeepaSellerProfile, ObservedSeller, SellerResearch } from "#core/api/records/sellers.ts";
import { PercentTrack } from "#ui/display/percent-track.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { PlaneMark } from "#ui/product/data-plane.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QuietLine } from "#ui/status/quiet-line.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import type { ObservedSide } from "./use-seller-profile.tsx";

/** Whether the main figures are in the page header or in the first two panels. */
export const CHIEF_FIGURES = byLayout({ inHeader: false }, { inHeader: true });

type PanelProps = ComponentProps<typeof Panel>;

/** A panel whose figures all come from one source, which it names. */
export const PlanePanel = ({ plane, actions, ...panel }: PanelProps & { plane: DataPlane }) => (
  <Panel
    {...panel}
    data-plane={plane}
    actions={
      <>
        {actions}
        <PlaneMark plane={plane} label essential />
      </>
    }
  />
);

export const NOT_AVAILABLE = <QuietLine>Not available for this workspace yet.</QuietLine>;

interface SidePanelProps<Answer> extends Omit<PanelProps, "children"> {
  children: (answer: Answer) => ReactNode;
}

export function KeepaPanel({
  research: { keepa, keepa_available },
  children,
  ...panel
}: SidePanelProps<KeepaSellerProfile> & { research: SellerResearch }) {
  const profile = keepa_available && keepa;
  return (
    <PlanePanel plane="keepa" {...(profile ? panel : { title: panel.title })}>
      {profile ? (
        children(profile)
      ) : keepa_available ? (
        <QuietLine>
          No Keepa profile stored yet: fetching it now (1 token). <strong>Refresh</strong> fetches it again.
        </QuietLine>
      ) : (
        NOT_AVAILABLE
      )}
    </PlanePanel>
  );
}

interface ObservedPanelProps extends SidePanelProps<ObservedSeller> {
  observed: ObservedSide;
  /** Only the first panel of a view shows that data is loading or couldn't be loaded. The others stay empty. */
  first?: boolean;
}

export function ObservedPanel({
  observed: { answer, error, retry },
  first,
  flush,
  children,
  ...panel
}: ObservedPanelProps) {
  return (
    <PlanePanel plane="amazon" flush={flush && Boolean(answer)} {...panel}>
      {answer && children(answer)}
      {answer === null && (
        <QuietLine>
          Your Amazon connection hasn't observed this seller on any product your workspace checked.
        </QuietLine>
      )}
      {answer === undefined &&
        first &&
        (error ? (
          <ErrorState thing="what your Amazon connection observed" error={error} onRetry={retry} />
        ) : (
          <TableSkeleton rows={4} />
        ))}
    </PlanePanel>
  );
}

/** A bar that shows a percentage. It's hidden from screen readers. */
export const ShareBar = ({ percent, plane }: { percent: number; plane: DataPlane }) => (
  <PercentTrack
    percent={percent}
    fill={plane === "keepa" ? "bg-notable" : "bg-info"}
    className="sleek:hidden"
  />
);
