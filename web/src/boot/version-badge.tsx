/*
 * Renders the app's version and, for some builds, a channel label, in a layout chosen by
 * placement. The rail placements stack a short form, and the others use a single row. Nothing is
 * rendered until the app info is there. Both layouts wrap the number in `Version`, which adds the
 * product name for screen readers.
 */
import { TriangleAlert } from "lucide-react";
import { useAppInfo } from "#core/page/app-info.ts";
import type { BuildChannel } from "#shared/ipc.ts";
import { mergeClasses } from "#ui/merge-classes.ts";

type VersionBadgePlacement = "sleek-panel" | "sleek-rail" | "aura-foot" | "aura-rail" | "corner";

/**
 * The `Record` type makes the compiler demand an entry for each channel. Null means that no label
 * is shown.
 */
const CHANNELS: Record<BuildChannel, { label: string; short: string } | null> = {
  production: null,
  staging: { label: "Staging", short: "Stg" },
  development: { label: "Development", short: "Dev" },
};

/** Shows the version, and also the release channel if it isn't the public one. */
export function VersionBadge({ placement }: { placement: VersionBadgePlacement }) {
  const info = useAppInfo();
  if (!info) return null;
  const { version, apiBaseUrl } = info;
  const channel = CHANNELS[info.channel];

  // Matches "sleek-rail" and "aura-rail". The tooltip spells out the channel that the rail
  // shortens, such as "Stg" for "Staging".
  if (placement.endsWith("-rail"))
    return (
      <p
        title={`Zanquill ${version}${channel ? ` (${channel.label})` : ""} · ${apiBaseUrl}`}
        className="grid justify-items-center text-caption text-ink-3 leading-tight"
      >
        <Version>{`v${version}`}</Version>
        {channel && (
          <span className="text-warning">
            <span aria-hidden="true">{channel.short}</span>
            <span className="sr-only">{channel.label}</span>
          </span>
        )}
      </p>
    );

  // In the corner the badge floats over the page, so it lets clicks through.
  const isInCorner = placement === "corner";
  return (
    <p
      title={apiBaseUrl}
      className={mergeClasses(
        "flex items-center gap-1.5 text-ink-3 text-label",
        isInCorner &&
          "pointer-events-none fixed right-2 bottom-2 rounded-tag bg-band px-2 py-0.5 text-caption",
      )}
    >
      <Version>{placement === "aura-foot" ? `Version ${version}` : `v${version}`}</Version>
      {channel && (
        <span
          className={mergeClasses("flex items-center gap-1 text-warning", isInCorner && "sleek:uppercase")}
        >
          {placement === "sleek-panel" && <TriangleAlert aria-hidden="true" className="size-3" />}
          {channel.label}
        </span>
      )}
    </p>
  );
}

/**
 * `children` is a single string, so callers build the text with a template.
 */
const Version = ({ children }: { children: string }) => (
  <span>
    <span className="sr-only">Zanquill </span>
    {children}
  </span>
);
