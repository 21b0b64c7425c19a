/*
 * Tells users what seller discovery can and can't do at the moment. The first two components draw
 * what they are given: a caution with a reason, and a list of capabilities. The last one reads the
 * discovery status itself and appears only if that check failed.
 */
import type { ReactNode } from "react";
import type { DiscoveryStatus } from "#core/api/records/sellers.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { PartialDataNotice } from "#ui/status/states.tsx";
import { useDiscoveryStatus } from "./use-discovery-status.ts";

interface NoticeProps {
  title?: string;
  /**
   * Null and undefined both lead to the default sentence about Keepa, so a caller can pass on the
   * service's reason unchecked.
   */
  reason?: string | null;
  children?: ReactNode;
}

/**
 * The default title applies when the title is left out. The dot between title and reason is hidden
 * from screen readers, and children follow the reason in the same paragraph.
 */
export const DiscoveryUnavailableNotice = ({
  title = "Finding sellers isn't available for this workspace yet",
  reason,
  children,
}: NoticeProps) => (
  <Callout variant="caution" role="status">
    <p className="text-ink-2">
      <strong className="font-semibold text-ink">{title}</strong> <span aria-hidden="true">·</span>{" "}
      {reason ?? "Keepa isn't switched on for your workspace yet."} {children}
    </p>
  </Callout>
);

/**
 * Renders nothing until there is a status, so callers can pass the result of a request that is
 * still loading. Each capability is marked in words as well as by tone.
 */
export const DiscoveryCoverageCard = ({ status }: { status?: DiscoveryStatus }) =>
  status && (
    <Panel title="What's covered" description="What this can and can't find">
      <p className="text-copy text-ink-2">
        There is no complete index of every Amazon seller, and no source provides a seller's revenue, sales or
        units. Zanquill never estimates them.
      </p>
      <ul aria-label="Capabilities" className="mt-3 -mb-2.5 grid gap-x-8 text-copy xl:grid-cols-2">
        {status.capabilities.map(({ key, label, note, supported }) => (
          <li key={key} className="flex items-baseline justify-between gap-4 border-rule border-t py-2.5">
            <div>
              <p className="font-medium text-ink">{label}</p>
              <p className="text-ink-3 text-label">{note}</p>
            </div>
            <StatusText tone={supported ? "pass" : "unknown"} className="shrink-0 text-label">
              {supported ? "Can find" : "Not possible"}
            </StatusText>
          </li>
        ))}
      </ul>
    </Panel>
  );

/** Shown if the service couldn't say which searches are available. Without this information, no search can start. */
export function DiscoveryStatusFailure() {
  // Takes the retry from the same hook as the failure, so the button repeats the check that
  // failed.
  const { hasFailed, retry } = useDiscoveryStatus();
  return (
    hasFailed && (
      <PartialDataNotice onRetry={retry}>Couldn't check which searches are available.</PartialDataNotice>
    )
  );
}
