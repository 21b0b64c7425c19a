/*
 * Describes where a number comes from and marks those that aren't measured. `makeProvenance`
 * builds a description from loose values, and `DataStatusBadge` turns one into a badge with a
 * tooltip, but only if the status is "estimated". `provenanceOf` is separate: it reshapes a server
 * record into an object of another form, which the badge doesn't take. `SampleDataBadge` needs no
 * provenance at all.
 */
import { formatDateTime } from "#shared/format.ts";
import { useAge } from "../hooks/use-age.ts";
import { mergeClasses } from "../merge-classes.ts";
import { Tooltip, TooltipContent, TooltipProvider, TooltipTrigger } from "../overlay/tooltip.tsx";

/** The source, age and reliability of a number. */
export interface Provenance {
  status: "live" | "cached" | "estimated" | "sample" | "unknown";
  source: string;
  as_of: string | null;
  confidence: string | null;
  note: string | null;
}

/**
 * Fills the gaps so that each field has a value or null. "keepa" alone gives the status "cached",
 * no source gives "unknown" for both status and source, and `isSample` gives "sample" whatever the
 * source is. The result is never "live" or "estimated", and its confidence is always null.
 */
export function makeProvenance(
  source?: string | null,
  isSample = false,
  asOf?: string | null,
  note?: string | null,
): Provenance {
  // An empty source counts as missing, as it does for the `source` field below.
  const sourceStatus = source ? "cached" : "unknown";
  return {
    status: isSample || source === "sample" ? "sample" : sourceStatus,
    source: source || "unknown",
    as_of: asOf ?? null,
    confidence: null,
    note: note || (isSample ? "Synthetic demo data, not from Amazon" : null),
  };
}

interface ServerProvenance {
  source: string;
  operation: string;
  observed_at: string;
  age_seconds: number;
}

/**
 * Renames the server's fields for the client. A missing record gives null, so callers can pass an
 * optional field directly.
 */
export const provenanceOf = (record: ServerProvenance | null | undefined) =>
  record
    ? {
        source: record.source,
        operation: record.operation,
        at: record.observed_at,
        ageSeconds: record.age_seconds,
      }
    : null;

interface DataStatusBadgeProps {
  provenance?: Provenance | null;
  /** Hides the age of the data. */
  compact?: boolean;
  className?: string;
}

/** Marks a number as estimated. Shows nothing for any other status. */
export function DataStatusBadge({ provenance, compact = false, className }: DataStatusBadgeProps) {
  // Runs before the early return, because a hook may not be skipped on some renders. That's why it
  // has to accept a missing provenance.
  const age = useAge(provenance?.as_of);
  // This covers a missing provenance too, since undefined isn't "estimated". After it,
  // `provenance` is known to be set and can be destructured.
  if (provenance?.status !== "estimated") return null;
  const { as_of, confidence, note } = provenance;
  // Part of the accessible name even if `compact` hides the visible age. The visible age is
  // `aria-hidden`, so that it isn't read twice.
  const ageText = age ? `, updated ${age}` : "";
  const noteText = note ? `. ${note}` : "";
  return (
    <TooltipProvider>
      <Tooltip>
        <span className={mergeClasses("inline-flex max-w-full items-baseline gap-1 text-meta", className)}>
          <TooltipTrigger
            type="button"
            data-status="estimated"
            aria-label={`Data status: Estimated${ageText}${noteText}`}
            className="cursor-help rounded-tag font-medium text-warning underline decoration-current/55 decoration-dotted underline-offset-3"
          >
            Estimated
          </TooltipTrigger>
          {!compact && age && (
            <span aria-hidden="true" className="truncate text-ink-3">
              · {age}
            </span>
          )}
        </span>
        <TooltipContent side="top" className="grid gap-1.5 py-2 text-left font-normal">
          <p className="font-semibold">Estimated data</p>
          <p>Modelled from other inputs. It's an estimate, not a measurement.</p>
          <dl className="grid grid-cols-[auto_1fr] gap-x-3 gap-y-0.5">
            <dt className="opacity-75">As of</dt>
            <dd>{formatDateTime(as_of) ?? "Not provided"}</dd>
            {confidence && (
              <>
                <dt className="opacity-75">Confidence</dt>
                <dd className="first-letter:uppercase">{confidence}</dd>
              </>
            )}
          </dl>
          {note && <p>{note}</p>}
        </TooltipContent>
      </Tooltip>
    </TooltipProvider>
  );
}

/** Marks made-up numbers in a demo workspace. */
export const SampleDataBadge = ({ className }: { className?: string }) => (
  <span
    title="Made-up demo data. Not real Amazon data."
    className={mergeClasses("font-medium text-warning", className)}
  >
    Sample<span className="sr-only"> data: not real Amazon data</span>
  </span>
);
