/*
 * Shows a bar with the number of selected sellers and what can be done with them. The parent owns
 * the selection and the tracking request; this component only reports clicks through the
 * callbacks. Comparing is a plain link built from the IDs.
 */
import { Columns3, Radar } from "lucide-react";
import { compareSellersLink } from "#frame/navigation/page-links.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { floatingFootBarRef } from "#ui/page/window-foot.ts";
import { MutedText } from "#ui/status/muted-text.tsx";
import { canCompare } from "../compare/comparison.ts";

interface SelectionBarProps {
  /** In the order in which they were selected. */
  ids: string[];
  /**
   * Shows the loading state and blocks a second click while the request runs.
   */
  isTracking: boolean;
  onTrack: () => void;
  /**
   * The parent must empty its selection here; the bar holds no copy.
   */
  onClear: () => void;
}

/**
 * If canCompare rejects the IDs, a hint replaces the link, but tracking and clearing still work.
 */
export const SelectionBar = ({ ids, isTracking, onTrack, onClear }: SelectionBarProps) => (
  <section
    ref={floatingFootBarRef}
    aria-label="Selected sellers"
    className="sticky z-20 mx-auto mt-3 flex w-fit flex-wrap items-center gap-2 rounded-[14px] bg-raised p-1.5 pl-4 text-control shadow-pop inset-ring inset-ring-float-edge"
  >
    <span className="mr-1 font-medium text-ink">{ids.length} selected</span>
    {canCompare(ids) ? (
      <LinkButton href={compareSellersLink(ids)} variant="primary" size="sm">
        <Columns3 aria-hidden="true" />
        Compare
      </LinkButton>
    ) : (
      <MutedText>Select 2–5 to compare</MutedText>
    )}
    <Button type="button" size="sm" loading={isTracking} disabled={isTracking} onClick={onTrack}>
      <Radar aria-hidden="true" />
      Track selected
    </Button>
    <Button type="button" variant="ghost" size="sm" onClick={onClear}>
      Clear
    </Button>
  </section>
);
