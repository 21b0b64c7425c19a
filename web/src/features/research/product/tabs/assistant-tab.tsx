/*
 * Lets the user ask about one product and shows the answer or the error under the form. Typed
 * questions, suggestion buttons and Retry all go through ask, which checks the text, adds the
 * current cost and sale terms, and starts the request. The useWrite request holds the pending
 * flag, the answer and the error, and the buttons and the live region render from it. The question
 * text is the only state that the tab keeps itself.
 */
import { Send } from "lucide-react";
import { useId, useState } from "react";
import { isApiError, isNotRun } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import type {
  ProductAssistantAnswer,
  ProductAssistantQuestion,
  RepriceQuery,
} from "#core/api/records/research.ts";
import { parseCostInput } from "#features/profit/product-helpers.ts";
import {
  AssistantPolicyNotes,
  AssistantRoleNotice,
  UngroundedFiguresWarning,
} from "#frame/assistant/answer-notes.tsx";
import { AssistantAnswerText, stripAnswerCitations } from "#frame/assistant/answer-text.tsx";
import { AssistantReadOnlyNote } from "#frame/assistant/composer.tsx";
import { AssistantEngineBadge } from "#frame/assistant/engine-badge.tsx";
import { Button } from "#ui/controls/button.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Panel } from "#ui/page/panel.tsx";
import { SampleDataBadge } from "#ui/product/provenance.tsx";
import { ErrorState } from "#ui/status/states.tsx";

const PRODUCT_ASSISTANT_SUGGESTIONS = [
  "Why is Max Cost this value?",
  "What are the main risks?",
  "Is this worth sourcing at my cost?",
];
const SCOPE_NOTE = "Answers use only the data on this page and your current cost price.";
/**
 * Both limits are inclusive. In ask they apply to the trimmed question, while the textarea's
 * maxLength also counts the spaces around it.
 */
const [MIN_LENGTH, MAX_LENGTH] = [3, 1000];

interface ProductAssistantTabProps {
  asin: string;
  cost: string;
  /** The price and fulfillment method that the figures on the page use. */
  saleTerms: Pick<RepriceQuery, "sale_price" | "fulfillment">;
}

/** Answers one question at a time, without saving anything. */
export function ProductAssistantTab({ asin, cost, saleTerms }: ProductAssistantTabProps) {
  const id = useId();
  const [text, setText] = useState("");
  // With errorMessage off, the error is shown in this panel by AssistantError, next to its Retry
  // button.
  const request = useWrite({
    send: (question: ProductAssistantQuestion) => endpoints.askAssistant(asin, question),
    errorMessage: false,
  });
  const { length } = text.trim();
  // An empty field isn't marked as invalid, so the form doesn't open with an error. Two letters
  // with spaces around them count as 2 and are too short. The submit button tests the length
  // separately and is disabled for empty text too.
  const isTooShort = length > 0 && length < MIN_LENGTH;

  function ask(questionText: string): void {
    const question = questionText.trim();
    // Suggestions and Retry call ask without passing the submit button's checks, so the limits are
    // tested again here. Text edited down to one letter after an error makes Retry do nothing.
    if (request.pending || question.length < MIN_LENGTH || question.length > MAX_LENGTH) return;
    // The cost is read when the question is asked, so editing it later doesn't change an answer
    // that is already on screen.
    const amount = parseCostInput(cost);
    // Shows a clicked suggestion in the field. Retry sends the field's text, so without this step
    // it would repeat whatever was typed before the suggestion.
    setText(questionText);
    // A cost that parses to null is sent as no_cost: true, so the request states that there is no
    // cost instead of just leaving it out. The sale terms work differently: an empty one is
    // omitted from the request altogether.
    request.run({
      question,
      ...(amount === null ? { no_cost: true } : { cost: amount, no_cost: false }),
      ...(saleTerms.sale_price && { sale_price: saleTerms.sale_price }),
      ...(saleTerms.fulfillment && { fulfillment: saleTerms.fulfillment }),
    });
  }

  return (
    <Panel
      title="Ask the assistant"
      headingAs="h3"
      description={SCOPE_NOTE}
      footer={<AssistantReadOnlyNote />}
    >
      <form
        className="grid gap-3"
        onSubmit={(event) => {
          // Without this, the browser would submit the form itself and reload the page.
          event.preventDefault();
          ask(text);
        }}
      >
        <FormField
          label="Ask about this product"
          htmlFor={id}
          hint={isTooShort ? "At least 3 characters." : SCOPE_NOTE}
        >
          <Textarea
            id={id}
            rows={2}
            maxLength={MAX_LENGTH}
            placeholder="e.g. What limits my Max Cost?"
            aria-invalid={isTooShort || undefined}
            value={text}
            onChange={({ target }) => setText(target.value)}
          />
        </FormField>
        <div className="flex flex-wrap gap-2">
          {PRODUCT_ASSISTANT_SUGGESTIONS.map((question) => (
            <Button
              key={question}
              type="button"
              size="sm"
              className="rounded-pill font-normal"
              disabled={request.pending}
              onClick={() => ask(question)}
            >
              {question}
            </Button>
          ))}
          <Button
            type="submit"
            variant="primary"
            size="sm"
            className="ml-auto"
            loading={request.pending}
            disabled={request.pending || length < MIN_LENGTH}
          >
            <Send aria-hidden="true" />
            Ask
          </Button>
        </div>
      </form>
      <div
        aria-live="polite"
        className="grid gap-3 border-rule not-empty:mt-4 not-empty:border-t not-empty:pt-4"
      >
        {request.data && <AssistantAnswer {...request.data} />}
        {request.error ? <AssistantError error={request.error} onRetry={() => ask(text)} /> : null}
      </div>
    </Panel>
  );
}

const AssistantAnswer = ({
  answer,
  engine,
  is_demo_data,
  ungrounded_numbers,
  policy_note,
  disclaimer,
}: ProductAssistantAnswer) => (
  <>
    <p className="flex items-center gap-3 text-label">
      <AssistantEngineBadge engine={engine} />
      {is_demo_data && <SampleDataBadge />}
    </p>
    <AssistantAnswerText source={stripAnswerCitations(answer)} className="max-w-[90ch]" />
    <UngroundedFiguresWarning numbers={ungrounded_numbers} />
    <AssistantPolicyNotes notes={[policy_note]} />
    <p className="text-ink-3 text-label">{disclaimer}</p>
  </>
);

/**
 * The order goes from specific to general. The first two cases have no Retry button, because the
 * same question would fail again until the user's role changes or the analysis has been run. Any
 * other error falls through to ErrorState, which gets onRetry.
 */
function AssistantError({ error, onRetry }: { error: unknown; onRetry: () => void }) {
  if (isApiError(error) && error.kind === "forbidden") return <AssistantRoleNotice />;
  if (isNotRun(error)) {
    return (
      <p role="status" className="text-copy text-ink-2">
        Run the analysis on this product first, then ask.
      </p>
    );
  }
  return <ErrorState dataName="the answer" notFoundTitle="ASIN not found" error={error} onRetry={onRetry} />;
}
