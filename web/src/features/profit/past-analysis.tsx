import type { ProductAnalysis } from "#core/api/records/research.ts";
import { formatDate } from "#shared/format.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { useToday } from "#ui/hooks/use-age.ts";

type Dated = Pick<ProductAnalysis, "retrieved_at">;

/** The day of an analysis that isn't of today, as "on Mar 1, 2026". */
export function usePastDay({ retrieved_at: at }: Dated): string | null {
  const isOfToday = new Date(at) >= useToday();
  return isOfToday ? null : `on ${formatDate(at)}`;
}

/** Stands beside what somebody buys by: the price has moved on since. */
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
