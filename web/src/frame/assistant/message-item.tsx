/*
 * Renders one message of a conversation as a list item. A question is shown as plain text, while a
 * reply goes through Reply, which adds its origin, its text without citations and, if the full
 * response is there, the details below it. Suggested lookups are the only interactive part handled
 * here: a click passes the action up through onConfirm, and the new state comes back down in the
 * confirmed map. The components keep no state of their own.
 */
import type { ChatAnswer, ProposedAction } from "#core/api/records/assistant.ts";
import { Button } from "#ui/controls/button.tsx";
import { PlaneDot, PlaneMark, type PlaneSource } from "#ui/product/data-plane.tsx";
import { SampleDataBadge } from "#ui/product/provenance.tsx";
import { LookupsDisclosure, OpenInAppLinks } from "./answer-evidence.tsx";
import { AssistantPolicyNotes, NotSharedNote, UngroundedFiguresWarning } from "./answer-notes.tsx";
import { AssistantAnswerText, stripAnswerCitations } from "./answer-text.tsx";
import type { AssistantMessage, ProposedActionState } from "./conversation.ts";
import { AssistantEngineBadge } from "./engine-badge.tsx";
import { answerEvidenceOf } from "./evidence.ts";

export const proposedActionsOf = (meta: ChatAnswer | null | undefined): ProposedAction[] =>
  meta?.proposed_actions ?? [];

interface LookupProps {
  /**
   * Without this callback the suggested lookups are still listed, but their buttons are disabled.
   */
  onConfirm?: (action: ProposedAction) => void;
  /** The state of each lookup that the user has run, by token. */
  confirmed?: ReadonlyMap<string, ProposedActionState>;
}

interface AssistantMessageItemProps extends LookupProps {
  entry: AssistantMessage;
  plane?: PlaneSource;
}

/**
 * The remaining props matter only to replies. They pass through Reply and AnswerDetails down to
 * the list of suggested lookups.
 */
export const AssistantMessageItem = ({ entry, ...replyProps }: AssistantMessageItemProps) =>
  entry.role === "user" ? (
    <li data-role="user" className="flex justify-end">
      <p className="max-w-[min(44rem,88%)] whitespace-pre-wrap wrap-break-word rounded-card bg-hover px-3.5 py-2 text-copy text-ink">
        <span className="sr-only">You said: </span>
        {entry.text}
      </p>
    </li>
  ) : (
    <li data-role="assistant">
      <Reply entry={entry} {...replyProps} />
    </li>
  );

function Reply({ entry, plane, ...lookupProps }: AssistantMessageItemProps) {
  // An answer to a question has meta, and the result of a lookup has confirmOf instead. A result
  // therefore gets a "Result of" line, but no engine badge and no details.
  const { text, meta, confirmOf } = entry;
  return (
    <article className="grid gap-3">
      <h3 className="sr-only">Assistant reply</h3>
      <div className="flex min-w-0 flex-wrap items-center gap-x-3 gap-y-1 text-label empty:hidden">
        {/* Always show the source of a lookup's result, because it comes from Amazon. Other replies list their sources
            below. */}
        {plane && <PlaneMark plane={plane} label="From your Amazon data" essential={Boolean(confirmOf)} />}
        {meta && <AssistantEngineBadge engine={meta.engine} />}
        {meta?.is_demo_data && <SampleDataBadge />}
      </div>
      {confirmOf && <p className="-mb-1.5 font-medium text-copy text-ink">Result of: {confirmOf}</p>}
      <AssistantAnswerText source={stripAnswerCitations(text)} className="max-w-[72ch]" />
      {meta && <AnswerDetails meta={meta} {...lookupProps} />}
    </article>
  );
}

/** Everything below an answer's text: warnings, sources, links and suggested lookups. */
function AnswerDetails({ meta, ...lookupProps }: LookupProps & { meta: ChatAnswer }) {
  // This is null if the answer has no sources, links or withheld items at all, which is why each
  // use below must allow for a missing value.
  const evidence = answerEvidenceOf(meta);
  const proposedActions = proposedActionsOf(meta);
  return (
    <>
      <UngroundedFiguresWarning numbers={meta.ungrounded_numbers} />
      <AssistantPolicyNotes notes={meta.policy_notes ?? []} />
      <NotSharedNote items={evidence?.notShared} />
      <LookupsDisclosure tools={meta.tools_used ?? []} sources={evidence?.sources ?? []} />
      <OpenInAppLinks links={evidence?.links} />
      {proposedActions.length > 0 && <ProposedLookups actions={proposedActions} {...lookupProps} />}
      {meta.disclaimer && <p className="text-ink-3 text-label">{meta.disclaimer}</p>}
    </>
  );
}

/**
 * The keys are the states in ProposedActionState, so a new state needs a text here. A lookup that
 * hasn't been run has no state and shows "Run on Amazon".
 */
const BUTTON_TEXT = { running: "Running…", done: "Done", failed: "Try again" };

const ProposedLookups = ({ actions, onConfirm, confirmed }: LookupProps & { actions: ProposedAction[] }) => (
  <section
    aria-label="Proposed Amazon lookups"
    className="grid gap-2 rounded-card bg-info-soft px-panel py-3 text-copy"
  >
    <p className="text-ink-2">
      <PlaneDot plane="amazon" essential className="mr-1.5 mb-px inline-block" />
      <span className="font-medium text-info">Proposed Amazon lookups.</span> Nothing is sent to Amazon unless
      you run one; each click runs it once.
    </p>
    <ul className="grid gap-2">
      {actions.map((action) => {
        // The state belongs to the token, not to the message. If two replies suggest a lookup with
        // the same token, running one updates both buttons.
        const state = confirmed?.get(action.token);
        // A failed lookup doesn't count as started, so its button stays usable and reads "Try
        // again". These are the same two states in which the conversation's confirm() ignores a
        // call, so the button and the store must agree on them.
        const hasStarted = state === "running" || state === "done";
        return (
          <li key={action.token} className="flex items-center justify-between gap-3">
            <span className="min-w-0 wrap-break-word text-ink">{action.label}</span>
            <Button
              size="sm"
              variant={state === "done" ? "subtle" : "amazon"}
              loading={state === "running"}
              disabled={hasStarted || !onConfirm}
              onClick={() => onConfirm?.(action)}
            >
              {state ? BUTTON_TEXT[state] : "Run on Amazon"}
            </Button>
          </li>
        );
      })}
    </ul>
  </section>
);
