// biome-ignore-all lint/suspicious/noArrayIndexKey: the items of an answer are never reordered
import { ArrowUpRight, Check, ChevronRight, Database } from "lucide-react";
import type { AssistantLink, AssistantSource, AssistantToolUse } from "#core/api/records/assistant.ts";
import { humanizeLabel, joinWithDots } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import {
  assistantSourceLabel,
  filterSafeLinks,
  formatToolInput,
  getToolState,
  isAmazonSource,
} from "./evidence.ts";

/**
 * Shared by the tool chips, the source chips and the app links, so the three lists wrap with the
 * same spacing.
 */
const CHIP_LIST_STYLE = "flex flex-wrap gap-1.5";
const CHIP_STYLE = "inline-flex h-6 max-w-full items-center gap-1.5 rounded-tag px-2 text-label text-ink-2";

/**
 * Indexed by the result of getToolState, so a new state needs an entry here as well.
 */
const TOOL_CLASSES = { ok: "bg-well", withheld: "bg-warning-soft", failed: "bg-negative-soft" };

interface AssistantToolChipsProps {
  tools: readonly AssistantToolUse[];
  className?: string;
}

/**
 * Shows one chip for each lookup that was really made, colored by its state. A failed or withheld
 * lookup stays in the list with a label, so the reader can see that the answer lacks that data.
 */
export function AssistantToolChips({ tools, className }: AssistantToolChipsProps) {
  // Proposed tools are not lookups and are dropped. If nothing else remains, no list is rendered,
  // because an empty one would still be announced by its label.
  const usedTools = tools.filter(({ proposed }) => !proposed);
  if (!usedTools.length) return null;
  return (
    <ul aria-label="Data the assistant looked up" className={mergeClasses(CHIP_LIST_STYLE, className)}>
      {usedTools.map((tool, index) => {
        const state = getToolState(tool);
        // The chip shows only the tool's name. Its input and note go into the title for pointer
        // users and into hidden text for screen readers, and both are left out if the detail is
        // empty.
        const detail = joinWithDots(formatToolInput(tool.input), tool.note);
        return (
          <li
            key={index}
            data-tool-state={state}
            title={detail || undefined}
            className={mergeClasses(CHIP_STYLE, TOOL_CLASSES[state])}
          >
            {state === "ok" && <Check aria-hidden="true" className="size-3 shrink-0 text-positive" />}
            <span className="truncate">{humanizeLabel(tool.name)}</span>
            {detail && <span className="sr-only">. {detail}</span>}
            {state === "withheld" && <span className="shrink-0 text-warning">withheld from AI</span>}
            {state === "failed" && <span className="shrink-0 text-negative">failed</span>}
          </li>
        );
      })}
    </ul>
  );
}

interface AssistantSourceChipsProps {
  sources: readonly AssistantSource[] | null | undefined;
  className?: string;
}

/**
 * Null, undefined and an empty array all render nothing, so callers can pass the field of a record
 * as it is.
 */
export const AssistantSourceChips = ({ sources, className }: AssistantSourceChipsProps) =>
  sources?.length ? (
    <ul aria-label="Where these figures come from" className={mergeClasses(CHIP_LIST_STYLE, className)}>
      {sources.map((source, index) => {
        const label = assistantSourceLabel(source);
        // Sets both the color and the data-source attribute, so the two can't disagree. Anything
        // that isn't from Amazon is marked as workspace data.
        const isAmazon = isAmazonSource(source);
        return (
          <li
            key={index}
            data-source={isAmazon ? "amazon" : "workspace"}
            title={label}
            className={mergeClasses(
              CHIP_STYLE,
              isAmazon
                ? "bg-info-soft text-info"
                : "sleek:inset-ring sleek:inset-ring-line aura:bg-accent-soft aura:text-accent-text",
            )}
          >
            <Database aria-hidden="true" className="size-3 shrink-0" />
            <span className="truncate">{label}</span>
          </li>
        );
      })}
    </ul>
  ) : null;

interface LookupsDisclosureProps {
  tools: readonly AssistantToolUse[];
  sources: readonly AssistantSource[];
}

/** Lists the lookups and sources behind an answer. Starts open if a lookup failed or was withheld. */
export function LookupsDisclosure({ tools, sources }: LookupsDisclosureProps) {
  // Uses the same filter as AssistantToolChips, so the number in the summary matches the chips
  // below it. Three tools, one of them proposed, and two sources give "Lookups and sources (4)".
  const usedTools = tools.filter(({ proposed }) => !proposed);
  const count = usedTools.length + sources.length;
  if (!count) return null;
  // With no used tools this is true, so an answer that has only sources starts closed.
  const isComplete = usedTools.every((tool) => getToolState(tool) === "ok");
  // React writes the open attribute again only when isComplete changes. A reader's own opening or
  // closing therefore survives other renders, but a lookup that turns out failed opens the
  // section.
  return (
    <details open={!isComplete} className="group/lookups">
      <summary className="flex w-fit cursor-default list-none items-center gap-1 rounded-tag text-ink-3 text-label transition-colors hover:text-ink">
        <ChevronRight
          aria-hidden="true"
          className="size-3.5 transition-transform group-open/lookups:rotate-90"
        />
        <span>Lookups and sources ({count})</span>
      </summary>
      <div className="grid gap-2 pt-2">
        <AssistantToolChips tools={usedTools} />
        <AssistantSourceChips sources={sources} />
      </div>
    </details>
  );
}

interface OpenInAppLinksProps {
  links: readonly AssistantLink[] | null | undefined;
  className?: string;
}

/**
 * Only links that pass filterSafeLinks are given an href. Emptiness is tested after filtering, so
 * a list in which no link passes leaves no empty navigation landmark behind.
 */
export function OpenInAppLinks({ links, className }: OpenInAppLinksProps) {
  const safeLinks = filterSafeLinks(links);
  if (!safeLinks.length) return null;
  // Each key joins address and label, so two links to the same page with different labels stay
  // distinct.
  return (
    <nav aria-label="Open in Zanquill" className={mergeClasses(CHIP_LIST_STYLE, className)}>
      {safeLinks.map(({ href, label }) => (
        <Link
          key={`${href} ${label}`}
          href={href}
          className="inline-flex h-7 max-w-full items-center gap-1 rounded-pill bg-control px-3 font-medium text-ink text-label shadow-control transition-colors hover:bg-control-hover"
        >
          <span className="truncate">{label}</span>
          <ArrowUpRight aria-hidden="true" className="size-3.5 shrink-0 text-ink-3" />
        </Link>
      ))}
    </nav>
  );
}
