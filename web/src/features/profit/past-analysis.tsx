import type { ProductAnalysis } from "#core/api/records/research.ts";
import { formatDate } from "#shared/format.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { useToday } from "#ui/hooks/use-age.ts";

type DatedAnalysis = Pick<ProductAnalysis, "retrieved_at">;

/** Returns the date of an older analysis, such as "on Mar 1, 2026", or null if it's from today. */
export function usePastDate({ retrieved_at: retrievedAt }: DatedAnalysis): string | null {
  const isFromToday = new Date(retrievedAt) >= useToday();
  return isFromToday ? null : `on ${formatDate(retrievedAt)}`;
}

/** Warns the user that the price may have changed since the analysis. */
export function PastAnalysisNote({ analysis }: { analysis: DatedAnalysis }) {
  const pastDate = usePastDate(analysis);
  return (
    pastDate && (
      <StatusText as="p" tone="warn" className="text-copy">
        Analyzed {pastDate}: run it again for today's price.
      </StatusText>
    )
  );
}
