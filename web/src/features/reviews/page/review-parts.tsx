import type { ReviewOrder, ReviewRequestState } from "#core/api/records/reviews.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { Muted } from "#ui/status/quiet-line.tsx";
import type { ReviewActionOutcome } from "./use-review-actions.ts";
import { REQUEST_STATES, type StateWords, WINDOW_STATES } from "./vocabulary.ts";

const StateText = ({ words, otherwise }: { words: StateWords | undefined; otherwise: string }) =>
  words ? (
    <StatusText tone={words.tone} title={words.hint}>
      {words.label}
    </StatusText>
  ) : (
    <Muted>{otherwise}</Muted>
  );

export const RequestStateBadge = ({ state }: { state: ReviewRequestState | null }) => (
  <StateText words={state ? REQUEST_STATES.get(state) : undefined} otherwise="No request" />
);

export const WindowStateBadge = ({ window }: Pick<ReviewOrder, "window">) => (
  <StateText words={WINDOW_STATES.get(window.status)} otherwise="Unknown" />
);

export const ActionResultNote = ({ result }: { result: ReviewActionOutcome | undefined }) =>
  result && (
    <StatusText
      as="p"
      role="status"
      tone={result.ok ? "pass" : result.state === "unknown" ? "warn" : "fail"}
      className="max-w-[44ch] whitespace-normal font-normal text-label"
    >
      {result.message}
    </StatusText>
  );

export function ProductValues({ values }: { values: readonly string[] }) {
  if (values.length === 0) return <Muted>None stored</Muted>;
  return (
    <span title={values.join(", ")} className="flex max-w-[22ch] @5xl/table:max-w-[32ch]">
      <span className="truncate">{values.slice(0, 2).join(", ")}</span>
      {values.length > 2 && <span className="whitespace-pre text-ink-3"> +{values.length - 2}</span>}
    </span>
  );
}
