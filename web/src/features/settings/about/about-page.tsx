// biome-ignore-all lint/suspicious/noArrayIndexKey: the release notes are never reordered

import { Check, RefreshCw, TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { capitalize } from "#shared/format.ts";
import type { UpdateState } from "#shared/ipc.ts";
import { Button } from "#ui/controls/button.tsx";
import { Switch } from "#ui/controls/switch.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { FIGURE_STYLE } from "#ui/display/text-styles.ts";
import { Callout, CalloutAction } from "#ui/status/callout.tsx";
import { ProgressBar } from "#ui/status/progress-bar.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { SettingsFrame } from "../settings-frame.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { UpdateButtons, type UpdateProps } from "./update-buttons.tsx";
import { autoDownloadText, formatProgress, parseReleaseNotes, updateStatusText } from "./update-texts.ts";
import { useUpdaterState } from "./use-updater-state.ts";

/**
 * The variants style the direct children of a section body, so a row wrapped in another element
 * loses its own divider and padding. The first child drops its top padding and the last its bottom
 * padding, which leaves the outer spacing to the section.
 */
const ROWS_STYLE = "divide-y divide-rule text-copy *:py-3.5 *:first:pt-0 *:last:pb-0";

export const AboutPage = () => (
  <SettingsFrame>
    <AboutUpdates />
  </SettingsFrame>
);

/**
 * Picks one of three views, and a known state wins over a failed read. If the first read fails but
 * the host later pushes a change, the sections replace the error callout without a click on Try
 * again.
 */
function AboutUpdates() {
  const updater = useUpdaterState();
  const { state } = updater;
  if (state)
    return (
      <>
        <VersionSection state={state} />
        <UpdatesSection state={state} updater={updater} />
      </>
    );
  // With no state and no failure, the read is still running. Reloading clears hasFailed, so Try
  // again brings the skeleton back until the new read answers.
  if (!updater.hasFailed) return <AboutSkeleton />;
  return (
    <Callout variant="down">
      Zanquill couldn't read its update status.
      <CalloutAction>
        <Button size="sm" variant="quiet" onClick={updater.reload}>
          <RefreshCw aria-hidden="true" />
          Try again
        </Button>
      </CalloutAction>
    </Callout>
  );
}

interface AboutRowProps {
  label: string;
  /**
   * Text under the label. Leaving it out also leaves out its wrapper, so no empty gap remains.
   */
  help?: ReactNode;
  /**
   * The id of the control passed as children. The two must match, as "auto-download" does for the
   * switch below, or a click on the label does nothing.
   */
  htmlFor?: string;
  children: ReactNode;
}

function AboutRow({ label, help, htmlFor, children }: AboutRowProps) {
  // A row that holds a control gets a real label, which names the control and passes clicks on to
  // it. Rows that show plain values use a paragraph, since there is no control to point at.
  const LabelElement = htmlFor ? "label" : "p";
  return (
    <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
      <div className="grid min-w-0 flex-1 basis-56 gap-0.5">
        <LabelElement htmlFor={htmlFor} className="font-medium text-ink">
          {label}
        </LabelElement>
        {help && <div className="grid gap-1 text-ink-3 text-label">{help}</div>}
      </div>
      <div className="text-ink-2">{children}</div>
    </div>
  );
}

/**
 * A missing latestVersion is explained by the time of the last check: with a time the row reads
 * "Not reported", without one "Not checked yet".
 */
function VersionSection({
  state: { currentVersion, latestVersion, channel, lastCheckedAt },
}: {
  state: UpdateState;
}) {
  // Null has to be caught before the conversion, because new Date(null) is the start of 1970 and
  // would show up as a real check. The explicit comparison also keeps a timestamp of 0 as a time,
  // which a truthiness test would drop.
  const lastCheckedIso = lastCheckedAt === null ? null : new Date(lastCheckedAt).toISOString();
  return (
    <SettingsSection id="about-version" title="This computer" bodyClassName={ROWS_STYLE}>
      <AboutRow label="Installed version" help="The Zanquill desktop app on this computer.">
        <span className={`${FIGURE_STYLE} text-stat`}>{currentVersion}</span>
      </AboutRow>
      <AboutRow label="Latest version">
        {latestVersion ?? (lastCheckedIso ? "Not reported" : "Not checked yet")}
      </AboutRow>
      <AboutRow label="Release channel">{capitalize(channel)}</AboutRow>
      <AboutRow label="Last checked">
        <RelativeTime timestamp={lastCheckedIso} fallback="Not checked yet" />
      </AboutRow>
    </SettingsSection>
  );
}

/**
 * The progress bar needs both the downloading status and a progress value, so figures left over
 * from a finished download stay hidden. The switch shows state.autoDownload rather than the click
 * itself: it moves once the updater's answer or a pushed change has replaced the state.
 */
function UpdatesSection({ state, updater }: UpdateProps) {
  // lastFailedVersion is shown whatever the status is, so the note about a failed install can
  // stand next to a normal status text. installDisabledReason is held back while the status is
  // "disabled", where the status text already explains that updates are off.
  const { status, progress, lastFailedVersion, installDisabledReason } = state;
  return (
    <SettingsSection id="about-updates-h" title="Updates" bodyClassName={ROWS_STYLE}>
      <AboutRow
        label="Status"
        help={
          <>
            <p
              role="status"
              className={`flex items-center gap-1.5 ${status === "error" ? "text-negative" : ""}`}
            >
              {status === "up-to-date" && <Check aria-hidden="true" className="size-3.5 text-positive" />}
              {updateStatusText(state)}
            </p>
            {lastFailedVersion && (
              <p className="text-negative">
                Version {lastFailedVersion} didn't finish installing. You still have your current version,
                settings and sign-in.
              </p>
            )}
          </>
        }
      >
        <UpdateButtons state={state} updater={updater} />
      </AboutRow>
      {status === "downloading" && progress && (
        <div className="grid gap-2">
          <ProgressBar aria-label="Download progress" value={progress.percent} />
          <p className="text-ink-3 text-label">{formatProgress(progress)}</p>
        </div>
      )}
      <ReleaseNotes state={state} />
      <AboutRow
        label="Download updates automatically"
        htmlFor="auto-download"
        help={
          <>
            <p>{autoDownloadText(state)}</p>
            {installDisabledReason && status !== "disabled" && (
              <p className="flex gap-1.5">
                <TriangleAlert aria-hidden="true" className="mt-0.5 size-3.5 shrink-0 text-warning" />
                {installDisabledReason}
              </p>
            )}
          </>
        }
      >
        <Switch
          id="auto-download"
          checked={state.autoDownload}
          disabled={!state.canDownload || updater.isBusy}
          onCheckedChange={updater.setAutoDownload}
        />
      </AboutRow>
    </SettingsSection>
  );
}

/**
 * Blocks are rendered as React text, so any markup in the notes appears as the characters
 * themselves.
 */
function ReleaseNotes({ state: { releaseNotes, latestVersion } }: { state: UpdateState }) {
  // Missing notes are parsed as an empty string, which gives no blocks. Returning null then,
  // heading included, keeps an empty row with its divider out of the section.
  const blocks = parseReleaseNotes(releaseNotes ?? "");
  if (blocks.length === 0) return null;
  return (
    <div className="grid gap-2 text-ink-2">
      <h3 className="font-medium text-ink">What's new in {latestVersion}</h3>
      {blocks.map((block, index) =>
        "text" in block ? (
          <p key={index}>{block.text}</p>
        ) : (
          <ul key={index} className="list-disc pl-5">
            {block.items.map((item, itemIndex) => (
              <li key={itemIndex}>{item}</li>
            ))}
          </ul>
        ),
      )}
    </div>
  );
}

/**
 * The four placeholder rows match the four rows of VersionSection, which keeps the jump small when
 * the state arrives. The hidden sentence gives screen readers something to announce, as the bars
 * carry no text.
 */
const AboutSkeleton = () => (
  <div role="status" aria-busy="true" className="grid gap-6">
    <span className="sr-only">Loading version information…</span>
    <Skeleton className="h-4 w-28" />
    {[1, 2, 3, 4].map((row) => (
      <div key={row} className="flex justify-between">
        <Skeleton className="h-4 w-44" />
        <Skeleton className="h-4 w-20" />
      </div>
    ))}
  </div>
);
