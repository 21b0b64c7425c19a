/*
 * Provides the small display pieces that the review lists share: state badges, action results and
 * product codes. The badges look up a description in a vocabulary map and pass it to one common
 * component, which shows muted fallback text if there is none.
 */
import type { ReviewOrder, ReviewRequestState } from "#core/api/records/reviews.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import type { ReviewActionOutcome } from "./use-review-actions.ts";
import { REQUEST_STATES, type StateDescription, WINDOW_STATES } from "./vocabulary.ts";

const StateText = ({
  description,
  fallback,
}: {
  description: StateDescription | undefined;
  fallback: string;
}) =>
  description ? (
    <StatusText tone={description.tone} title={description.hint}>
      {description.label}
    </StatusText>
  ) : (
    <MutedText>{fallback}</MutedText>
  );

/**
 * A null state and a state without an entry in the map both end up as "No request".
 */
export const RequestStateBadge = ({ state }: { state: ReviewRequestState | null }) => (
  <StateText description={state ? REQUEST_STATES.get(state) : undefined} fallback="No request" />
);

export const WindowStateBadge = ({ window }: Pick<ReviewOrder, "window">) => (
  <StateText description={WINDOW_STATES.get(window.status)} fallback="Unknown" />
);

/**
 * An outcome without a state comes from a failed call and gets "fail". An "unknown" state is just
 * a warning, since Amazon may have received the request.
 */
function getResultTone({ ok, state }: ReviewActionOutcome) {
  if (ok) return "pass";
  return state === "unknown" ? "warn" : "fail";
}

export const ActionResultNote = ({ result }: { result: ReviewActionOutcome | undefined }) =>
  result && (
    <StatusText
      as="p"
      role="status"
      tone={getResultTone(result)}
      className="max-w-[44ch] whitespace-normal font-normal text-label"
    >
      {result.message}
    </StatusText>
  );

/**
 * Five values show as the first two and "+3", with the full list in the tooltip. The counter sits
 * outside the truncated span, so it isn't cut off with long values.
 */
export function ProductValues({ values }: { values: readonly string[] }) {
  if (values.length === 0) return <MutedText>None stored</MutedText>;
  return (
    <span title={values.join(", ")} className="flex max-w-[22ch] @5xl/table:max-w-[32ch]">
      <span className="truncate">{values.slice(0, 2).join(", ")}</span>
      {values.length > 2 && <span className="whitespace-pre text-ink-3"> +{values.length - 2}</span>}
    </span>
  );
}
