import type { ProductAnalysis } from "#core/api/records/research.ts";
import { formatDate } from "#shared/format.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { useToday } from "#ui/hooks/use-age.ts";

type Dated = Pick<ProductAnalysis, "retrieved_at">;

/** Returns the date of an older analysis, such as "on Mar 1, 2026", or null if it's from today. */
export function usePastDay({ retrieved_at: at }: Dated): string | null {
  const isOfToday = new Date(at) >= useToday();
  return isOfToday ? null : `on ${formatDate(at)}`;
}

/** Warns the user that the price may have changed since the analysis. */
export function PastAnalysisNote({ analysis }: { analysis: Dated }) {
  const pastDay = usePastDay(analysis);
  return (
    pastDay && (
      <StatusText as="p" tone="warn" className="text-copy">
        Analyzed {pastDay}: run it again for today's price.
      </StatusText>
    )
  );
}
