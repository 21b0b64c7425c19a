/*
 * Provides the panels that tie figures to their data source, with a source mark placed after any
 * other actions. KeepaPanel and ObservedPanel both build on PlanePanel and take a function as
 * their content, which they call only when the data is there. Otherwise they show their own
 * message, so content never has to handle a missing profile or seller.
 */
import type { ComponentProps, ReactNode } from "react";
import type { DataPlane } from "#core/api/records/common.ts";
import type { KeepaSellerProfile, ObservedSeller, SellerResearch } from "#core/api/records/sellers.ts";
import { PercentTrack } from "#ui/display/percent-track.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { PlaneMark } from "#ui/product/data-plane.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { MutedParagraph } from "#ui/status/muted-text.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import type { ObservedSellerState } from "./use-seller-profile.tsx";

/** Whether the main figures are in the page header or in the first two panels. */
export const MAIN_FIGURES = byLayout({ areInHeader: false }, { areInHeader: true });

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

export const NOT_AVAILABLE_NOTE = <MutedParagraph>Not available for this workspace yet.</MutedParagraph>;

/**
 * Replaces the ordinary children with a function of the loaded data, so its argument is never null
 * or undefined.
 */
interface SourcePanelProps<Data> extends Omit<PanelProps, "children"> {
  children: (data: Data) => ReactNode;
}

export function KeepaPanel({
  research: { keepa, keepa_available },
  children,
  ...panel
}: SourcePanelProps<KeepaSellerProfile> & { research: SellerResearch }) {
  // Stays falsy unless Keepa is available and a profile is stored. Without a profile only the
  // title is passed on, so a description or flush layout meant for the content doesn't surround
  // the fallback note.
  const profile = keepa_available && keepa;
  return (
    <PlanePanel plane="keepa" {...(profile ? panel : { title: panel.title })}>
      {profile ? (
        children(profile)
      ) : keepa_available ? (
        <MutedParagraph>
          No Keepa profile stored yet: fetching it now (1 token). <strong>Refresh</strong> fetches it again.
        </MutedParagraph>
      ) : (
        NOT_AVAILABLE_NOTE
      )}
    </PlanePanel>
  );
}

interface ObservedPanelProps extends SourcePanelProps<ObservedSeller> {
  observed: ObservedSellerState;
  /** Only the first panel of a view shows that data is loading or couldn't be loaded. The others stay empty. */
  isFirst?: boolean;
}

/**
 * The seller has three states: an object is rendered, null means loaded but never observed, and
 * undefined means there is no result yet. Keeping null and undefined apart matters, since mixing
 * them would report "hasn't observed" during loading.
 */
export function ObservedPanel({
  observed: { seller, error, retry },
  isFirst,
  flush,
  children,
  ...panel
}: ObservedPanelProps) {
  // Flush applies only around real content, so messages and the skeleton keep the panel's padding.
  return (
    <PlanePanel plane="amazon" flush={flush && Boolean(seller)} {...panel}>
      {seller && children(seller)}
      {seller === null && (
        <MutedParagraph>
          Your Amazon connection hasn't observed this seller on any product your workspace checked.
        </MutedParagraph>
      )}
      {seller === undefined &&
        isFirst &&
        (error ? (
          <ErrorState dataName="what your Amazon connection observed" error={error} onRetry={retry} />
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
    fillClassName={plane === "keepa" ? "bg-notable" : "bg-info"}
    className="sleek:hidden"
  />
);
