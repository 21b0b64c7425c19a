/*
 * Renders the two side sections of the overview: the opportunity score with its leading factors,
 * and the team's notes with the product's lead. The score section works purely from the
 * `opportunity` it is given, whereas the notes section loads the lead and the notes separately, so
 * either can arrive or fail without holding up the other. Both sections pass `onOpen` on to the
 * shared section frame, which links to the full tab.
 */
import { useQuery } from "@tanstack/react-query";
import { ArrowRight } from "lucide-react";
import { notesQuery } from "#core/api/queries.ts";
import type { ProductOpportunity } from "#core/api/records/research.ts";
import { opportunityWithheldText } from "#features/profit/product-helpers.ts";
import { LEAD_STATUS_LABELS } from "#features/sourcing/lead-status.ts";
import { useProductLead } from "#features/sourcing/use-product-lead.ts";
import { leadLink } from "#features/sourcing/use-save-lead.ts";
import { formatCount, formatDate, formatInteger, humanizeLabel } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";
import { MutedText } from "#ui/status/muted-text.tsx";
import { formatFactorWeight } from "../product-format.ts";
import { ScoreBar } from "../score-bar.tsx";
import { FigureRows, HeadlineFigure, type OpenTabProps, OverviewSection } from "./overview-parts.tsx";

export function OpportunitySummarySection({
  opportunity,
  onOpen,
}: OpenTabProps & { opportunity: ProductOpportunity }) {
  const { confidence, components, missing } = opportunity;
  const withheldReason = opportunityWithheldText(opportunity);
  // A withheld score is dropped even if the record contains a number. The reason then takes its
  // place, and the score bar disappears with it. A score of 0 is still a score and keeps its bar,
  // because the check below is against null and not for truthiness.
  const score = withheldReason ? null : opportunity.score;
  return (
    <OverviewSection
      quiet
      title="Opportunity"
      description="A 0–100 triage score, not a forecast."
      tab="opportunity"
      onOpen={onOpen}
    >
      <HeadlineFigure
        label="Score"
        value={formatInteger(score)}
        unknownReason={withheldReason ?? "No score yet"}
        caption={`out of 100 · ${confidence} confidence`}
      />
      {score != null && <ScoreBar label="Opportunity score" score={score} />}
      {components.length > 0 && (
        <FigureRows
          aria-label="Factors"
          rows={components.slice(0, 3).map((factor) => ({
            label: humanizeLabel(factor.key),
            value: formatInteger(factor.score),
            detail: formatFactorWeight(factor.weight),
          }))}
        />
      )}
      {missing.length > 0 && (
        <p className="text-ink-3 text-label">Left out (no data): {missing.map(humanizeLabel).join(", ")}</p>
      )}
    </OverviewSection>
  );
}

/** Left-aligned, because browsers don't show an ellipsis when they cut off right-aligned text. */
const NOTE_STYLE = "wrap-anywhere text-left";

/**
 * Tells "not loaded" from "loaded but empty" by `undefined`: a null lead counts as an answer and
 * reads "Not saved as a lead". A lead without a status is labelled as "discovered".
 */
export function NotesSummarySection({ asin, onOpen }: OpenTabProps & { asin: string }) {
  const { data: lead, error } = useProductLead(asin);
  const notes = useQuery(notesQuery(asin));
  // `toSorted` returns a new array, which matters because the query's cached data must not be
  // reordered in place. Comparing `b` with `a` puts the newest first, provided that the timestamps
  // share one sortable text format.
  const sortedNotes = notes.data?.toSorted((a, b) => b.created_at.localeCompare(a.created_at)) ?? [];
  const [newestNote] = sortedNotes;
  return (
    <OverviewSection
      quiet
      title="Your notes"
      description="Your team's notes on it, and its lead."
      tab="notes"
      onOpen={onOpen}
    >
      <KeyValueList>
        <KeyValueRow
          label="Lead"
          detail={
            lead?.notes && <span className={`ml-auto w-fit ${NOTE_STYLE} line-clamp-3`}>{lead.notes}</span>
          }
        >
          {lead ? (
            <Button asChild variant="link">
              <Link href={leadLink(lead, lead.plane)}>
                {LEAD_STATUS_LABELS[lead.status ?? "discovered"]}
                <ArrowRight aria-hidden="true" />
              </Link>
            </Button>
          ) : (
            <MissingValue
              hasLoaded={lead !== undefined}
              error={error}
              loadingText="Checking…"
              emptyText="Not saved as a lead"
            />
          )}
        </KeyValueRow>
        <KeyValueRow
          label={newestNote ? `Latest of ${formatCount(sortedNotes.length, "note")}` : "Notes"}
          detail={formatDate(newestNote?.created_at)}
        >
          {newestNote ? (
            <span className={`${NOTE_STYLE} line-clamp-2`}>{newestNote.body}</span>
          ) : (
            <MissingValue
              hasLoaded={notes.data !== undefined}
              error={notes.error}
              loadingText="Loading…"
              emptyText="No notes yet"
            />
          )}
        </KeyValueRow>
      </KeyValueList>
    </OverviewSection>
  );
}

interface MissingValueProps {
  /**
   * True once there has been an answer, even an empty one.
   */
  hasLoaded: boolean;
  error: unknown;
  loadingText: string;
  emptyText: string;
}

/**
 * Says why a section is empty. If the request failed, shows the error, so that it doesn't look as if there were no
 * data.
 */
function MissingValue({ hasLoaded, error, loadingText, emptyText }: MissingValueProps) {
  // The error shows only while nothing has loaded. If a later refetch fails after an empty answer,
  // the empty text stays, since that answer is still known.
  if (!hasLoaded && error) return <PlainUnknownValue why={getServiceMessage(error)} />;
  return <MutedText>{hasLoaded ? emptyText : loadingText}</MutedText>;
}
