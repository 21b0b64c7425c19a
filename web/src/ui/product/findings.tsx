/*
 * Draws findings, either one at a time or as a list that can be grouped by severity.
 * `FindingsList` chooses between the empty content, a flat list and one section per severity, and
 * both list forms pass their rows through `FindingRows` to `FindingItem`. A severity must be
 * normalized before it is used as a key in the label, tone or class tables, so the list does this
 * before grouping and each item does it again for itself. Which sections are expanded is state of
 * the single item, so neither the list nor its caller knows about it.
 */
import { ChevronDown } from "lucide-react";
import { type ReactNode, useId, useState } from "react";
import { badgeVariants } from "../display/badge.tsx";
import { BulletList } from "../display/bullet-list.tsx";
import { StatusText, TONE_TEXT_CLASS, type Tone } from "../display/tone.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { type Finding, type FindingSeverity, groupBySeverity, SEVERITY_LABELS } from "./finding-model.ts";

/**
 * The `Record` type forces an entry for each severity, so a severity added to the model won't
 * compile until it has a tone here. Look it up only with a normalized severity, because an
 * unlisted one gives undefined.
 */
export const FINDING_SEVERITY_TONES: Record<FindingSeverity, Tone> = {
  critical: "fail",
  warning: "warn",
  info: "neutral",
  unknown: "unknown",
};

/**
 * The order here sets the order of both the buttons and the open sections. Each key must also be
 * the name of a list field of `Finding`, because the item reads `finding[key]` for the count and
 * the bullets. `as const` keeps the keys as literals, which `SectionKey` is derived from.
 */
const SECTIONS = [
  { key: "why", buttonLabel: "Why", heading: "Why" },
  { key: "evidence", buttonLabel: "Evidence", heading: "Evidence used" },
  { key: "limitations", buttonLabel: "Limitations", heading: "Limitations" },
] as const;

type SectionKey = (typeof SECTIONS)[number]["key"];

/** A newer service may send a severity that this version doesn't know. */
const normalizeSeverity = (severity: FindingSeverity): FindingSeverity =>
  severity in SEVERITY_LABELS ? severity : "unknown";

/** A finding with its key figures and indicators. The user can expand its reasons and evidence. */
export function FindingItem({ finding, className }: { finding: Finding; className?: string }) {
  // Prefix for the element ids, so that the `aria-labelledby` and `aria-controls` references of
  // several findings on one page don't collide.
  const id = useId();
  // Several sections can be open at once, and all start closed. The state lasts as long as the
  // item stays mounted, so a finding that moves to another severity group starts closed again.
  const [openKeys, setOpenKeys] = useState<readonly SectionKey[]>([]);
  // Without this, an unlisted severity would make `SEVERITY_LABELS[severity].label` throw while
  // rendering.
  const severity = normalizeSeverity(finding.severity);
  const { eyebrow, label, title, metrics, chips, source, links } = finding;
  // A section without entries gets neither a button nor a panel. Its key may stay in `openKeys`,
  // so it shows up open if entries arrive later.
  const sections = SECTIONS.filter(({ key }) => finding[key].length > 0);
  // Builds a new array, because React skips the update if it gets the same reference. With
  // `["why"]` open, toggling "evidence" gives `["why", "evidence"]`, and toggling "why" then gives
  // `["evidence"]`. The order of clicks doesn't matter, since the panels are drawn in the order of
  // `SECTIONS`.
  const toggleSection = (key: SectionKey) =>
    setOpenKeys(openKeys.includes(key) ? openKeys.filter((other) => other !== key) : [...openKeys, key]);

  return (
    <article
      data-slot="finding"
      data-severity={severity}
      aria-labelledby={`${id}-title`}
      className={mergeClasses("grid gap-2 text-copy", className)}
    >
      <div>
        {(eyebrow || label) && (
          <div className="flex flex-wrap items-baseline gap-x-2 text-label">
            {eyebrow && <span className="text-ink-3">{eyebrow}</span>}
            {label && <span className="font-semibold text-ink-2">{label}</span>}
          </div>
        )}
        <p id={`${id}-title`} className="max-w-[80ch] text-ink">
          <StatusText tone={FINDING_SEVERITY_TONES[severity]} className="font-semibold">
            {SEVERITY_LABELS[severity].label}:
          </StatusText>{" "}
          {title}
        </p>
      </div>

      {metrics.length > 0 && (
        <dl aria-label="Key figures" className="flex flex-wrap gap-x-8 gap-y-2">
          {metrics.map(({ key, label, value, emphasis }) => (
            <div key={key}>
              <dt className="text-ink-3 text-label">{label}</dt>
              <dd
                className={mergeClasses("font-semibold", emphasis ? EMPHASIS_CLASSES[severity] : "text-ink")}
              >
                {value}
              </dd>
            </div>
          ))}
        </dl>
      )}

      {chips.length > 0 && (
        <ul aria-label="Indicators" className="flex flex-wrap gap-1.5">
          {chips.map((chip) => (
            <li
              key={chip.key}
              title={chip.detail}
              className={mergeClasses(
                badgeVariants({ variant: "outline" }),
                TONE_TEXT_CLASS[FINDING_SEVERITY_TONES[normalizeSeverity(chip.severity)]],
              )}
            >
              {chip.label}
            </li>
          ))}
        </ul>
      )}

      {(source || sections.length > 0 || links.length > 0) && (
        <div className="flex flex-wrap items-center gap-x-4 gap-y-1 text-label">
          {source && <span className="text-ink-3">{source}</span>}
          {sections.map(({ key, buttonLabel: text }) => (
            <button
              key={key}
              type="button"
              aria-expanded={openKeys.includes(key)}
              aria-controls={`${id}-${key}`}
              onClick={() => toggleSection(key)}
              className="group inline-flex items-center gap-1 rounded-tag font-medium text-ink-2 transition-colors hover:text-ink"
            >
              {text}
              {key !== "why" && <span className="text-ink-3">{finding[key].length}</span>}
              <ChevronDown
                aria-hidden="true"
                className="size-3.5 text-ink-3 transition-transform duration-150 group-aria-expanded:rotate-180"
              />
            </button>
          ))}
          {links.map(({ href, label }) => (
            <a
              key={href}
              href={href}
              target="_blank"
              rel="noreferrer"
              className="rounded-tag text-accent-text underline decoration-current/40 underline-offset-3 hover:decoration-current"
            >
              {label}
            </a>
          ))}
        </div>
      )}

      {sections
        .filter(({ key }) => openKeys.includes(key))
        .map(({ key, heading }) => (
          <section
            key={key}
            id={`${id}-${key}`}
            aria-label={heading}
            className="grid gap-1 border-rule border-l-2 pl-3"
          >
            <h5 className="font-semibold text-ink-2 text-label">{heading}</h5>
            <BulletList items={finding[key]} className="max-w-[80ch] text-ink-2" />
          </section>
        ))}
    </article>
  );
}

/**
 * Colors for key figures that are marked with `emphasis`. For "info" and "unknown" the color
 * equals that of a plain figure, so emphasis changes nothing there. `FindingItem` can use this
 * constant from above because it reads it only when it renders.
 */
const EMPHASIS_CLASSES: Record<FindingSeverity, string> = {
  critical: "text-negative",
  warning: "text-warning",
  info: "text-ink",
  unknown: "text-ink",
};

interface FindingsListProps {
  findings: readonly Finding[];
  /** Groups the findings by severity, with problems first. */
  grouped?: boolean;
  /** Shown if there are no findings. */
  empty?: ReactNode;
  /**
   * Names the list for assistive technology. In the grouped form it names the outer group, and
   * each inner list is named by its severity heading instead.
   */
  label?: string;
  /**
   * Goes to the outermost element, whichever form is drawn: the wrapper of `empty`, the flat list
   * or the group.
   */
  className?: string;
}

export function FindingsList({ findings, grouped = true, empty, label, className }: FindingsListProps) {
  // This check comes before `grouped`, so both forms treat an empty list alike. Without `empty`,
  // not even a wrapper is rendered.
  if (findings.length === 0) return empty ? <div className={className}>{empty}</div> : null;
  // The severities can stay as they are here, because no grouping happens and `FindingItem`
  // normalizes its own.
  if (!grouped) return <FindingRows findings={findings} label={label} className={className} />;
  // Works on shallow copies, so the caller's findings keep their original severity. It must happen
  // before grouping, since the group's severity is then used to look up the heading and the tone.
  const normalizedFindings = findings.map((finding) => ({
    ...finding,
    severity: normalizeSeverity(finding.severity),
  }));
  return (
    <div role="group" aria-label={label} className={mergeClasses("grid gap-5", className)}>
      {groupBySeverity(normalizedFindings).map(({ severity, items }) => {
        const heading = SEVERITY_LABELS[severity].formatCount(items.length);
        return (
          <section key={severity} aria-label={heading}>
            <StatusText as="h4" tone={FINDING_SEVERITY_TONES[severity]} className="font-semibold text-label">
              {heading}
            </StatusText>
            <FindingRows findings={items} label={heading} />
          </section>
        );
      })}
    </div>
  );
}

/**
 * The finding's id is the React key, so ids must be unique within a list. It also keeps expanded
 * sections with their finding when the order changes.
 */
const FindingRows = ({
  findings,
  label,
  className,
}: Pick<FindingsListProps, "findings" | "label" | "className">) => (
  <ul aria-label={label} className={className}>
    {findings.map((finding) => (
      <li key={finding.id} className="border-rule py-3 not-first:border-t">
        <FindingItem finding={finding} />
      </li>
    ))}
  </ul>
);
