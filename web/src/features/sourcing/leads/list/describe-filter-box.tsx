/*
 * Turns a typed description into filter values: the text goes to the service's natural-language
 * search, and the parsed result goes to the caller through onApply. The box changes no filters
 * itself; below the input it shows how the text was understood or why the request failed. One
 * useWrite request holds the pending flag, the error and the data, and these decide what the
 * button and the live region show.
 */
import { Sparkles } from "lucide-react";
import { useId, useState } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import type { NlSearchResult } from "#core/api/records/assistant.ts";
import { AssistantPolicyNotes } from "#frame/assistant/answer-notes.tsx";
import { AssistantEngineBadge } from "#frame/assistant/engine-badge.tsx";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { MutedText } from "#ui/status/muted-text.tsx";
import { ErrorState } from "#ui/status/states.tsx";

const MIN_LENGTH = 2;

interface DescribeFilterBoxProps {
  target: string;
  /**
   * Runs after a successful request. The result is passed on whole, so the caller picks the part
   * for its own target, such as leads.
   */
  onApply: (result: NlSearchResult) => void;
  placeholder: string;
  example?: string;
}

export function DescribeFilterBox({ target, onApply, placeholder, example }: DescribeFilterBoxProps) {
  const id = useId();
  const [input, setInput] = useState("");
  const filterRequest = useWrite({ send: endpoints.aiNlSearch, errorMessage: false });
  const text = input.trim();
  // An empty box disables the button but counts as untouched, so no warning shows before typing.
  // With "a" the warning appears; with "ab" the button is enabled.
  const isTooShort = text !== "" && text.length < MIN_LENGTH;
  const disabled = text.length < MIN_LENGTH || filterRequest.pending;
  // Both the form's submit event and the retry action call this, so the check has to be here and
  // not just on the button. A retry sends the text that is in the box at that moment.
  function send() {
    if (!disabled) filterRequest.run({ text, target }, { onSuccess: onApply });
  }
  const hint = isTooShort ? (
    <span className="text-warning">At least {MIN_LENGTH} characters.</span>
  ) : (
    `${example ? `For example: “${example}”. ` : ""}Only what you type here is sent. Review the filters below, then run the search.`
  );

  return (
    <form
      onSubmit={(event) => {
        // Without this, the browser would submit the form itself and reload the page.
        event.preventDefault();
        send();
      }}
    >
      <FormField label="Describe what you're looking for" htmlFor={id} hint={hint}>
        <div className="flex items-center gap-2">
          <Input
            id={id}
            autoFocus
            autoComplete="off"
            maxLength={500}
            placeholder={placeholder}
            aria-invalid={isTooShort || undefined}
            value={input}
            onChange={(event) => setInput(event.target.value)}
          />
          <Button type="submit" variant="secondary" loading={filterRequest.pending} disabled={disabled}>
            {!filterRequest.pending && <Sparkles aria-hidden="true" />}
            Fill filters
          </Button>
        </div>
      </FormField>
      <div aria-live="polite" className="grid gap-2 text-ink-2 text-label not-empty:mt-3">
        {filterRequest.error ? (
          <Failure error={filterRequest.error} onRetry={send} />
        ) : (
          filterRequest.data && <Interpretation result={filterRequest.data} />
        )}
      </div>
    </form>
  );
}

/**
 * Repeating the request wouldn't help a user who lacks the role, so the forbidden case offers no
 * retry and points to the manual filters instead.
 */
const Failure = ({ error, onRetry }: { error: unknown; onRetry: () => void }) =>
  isApiError(error) && error.kind === "forbidden" ? (
    <p role="alert" className="text-warning">
      Describing a search needs the Analyst role or higher. You can still set the filters by hand.
    </p>
  ) : (
    <ErrorState dataName="the filters" error={error} onRetry={onRetry} />
  );

/**
 * An empty interpretation is a successful answer, not an error, and gets its own text. Each part
 * doubles as its React key, so the parts have to differ from one another.
 */
const Interpretation = ({
  result: { interpretation, engine, not_applied, policy_note },
}: {
  result: NlSearchResult;
}) => (
  <>
    <div className="flex flex-wrap items-center gap-2">
      <span>Understood as</span>
      {interpretation.length > 0 ? (
        <ul aria-label="How Zanquill read your description" className="flex flex-wrap gap-1.5">
          {interpretation.map((part) => (
            <li key={part} className="flex">
              <Badge variant="info">{part}</Badge>
            </li>
          ))}
        </ul>
      ) : (
        <MutedText>No filters recognised. Try naming a price, rank or keyword.</MutedText>
      )}
      <AssistantEngineBadge engine={engine} className="ml-auto" />
    </div>
    {not_applied && not_applied.length > 0 && <p>Not applied: {not_applied.join("; ")}.</p>}
    <AssistantPolicyNotes notes={[policy_note]} />
  </>
);
