/*
 * Shows the form for checking a listing against keywords, with the outcome below it. One hook
 * holds the fields and the analysis, and the panel passes all of it on to the form, so both work
 * from the same state. The form reports changes, leaving the keywords field and submission to the
 * hook, which decides whether a request is due. The button in the panel's header and the retry
 * after an error both force a run, since a plain one would skip input that has been sent before.
 */
import { RefreshCw } from "lucide-react";
import { useId } from "react";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { NativeSelect } from "#ui/controls/native-select.tsx";
import { pasteAsList } from "#ui/controls/paste-as-list.ts";
import { FormField } from "#ui/form/form-field.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { AsinInput } from "../parts/asin-input.tsx";
import { ListingKeywordResult } from "./listing-keyword-result.tsx";
import { MAX_KEYWORDS, OWN_KEYWORDS, useKeywordAnalysis } from "./use-keyword-analysis.ts";

/**
 * Names the content in the message for a failed request and in the boundary around the result.
 */
const DATA_NAME = "the keyword analysis";

export function ListingKeywordAnalysisPanel() {
  const analysis = useKeywordAnalysis();
  // The error and the result are shown independently of each other, so one doesn't hide the other.
  // The button for another run appears only once there is a result, and is disabled while the
  // current input is incomplete.
  const { result, error, canAnalyze, analyzeAgain } = analysis;
  return (
    <Panel
      title="Listing keyword analysis"
      description="Checks a listing's public title and bullet points against your keywords with fixed rules. No search volumes or rankings are involved."
      actions={
        result && (
          <Button type="button" size="sm" disabled={!canAnalyze} onClick={analyzeAgain}>
            <RefreshCw aria-hidden="true" /> Analyze again
          </Button>
        )
      }
      bodyClassName="@container"
    >
      <AnalysisForm {...analysis} />
      {error != null && (
        <ErrorState error={error} dataName={DATA_NAME} onRetry={analyzeAgain} className="mt-4" />
      )}
      {result && (
        <div className="mt-4 border-rule border-t pt-4">
          <RetryErrorBoundary contentName={DATA_NAME}>
            <ListingKeywordResult result={result} />
          </RetryErrorBoundary>
        </div>
      )}
    </Panel>
  );
}

/**
 * Keeps no field state of its own: the values come from the hook, and each edit goes back as a
 * partial change. Pressing Enter and leaving the keywords field both ask for an analysis, which is
 * harmless because the hook skips repeated input.
 */
function AnalysisForm(analysis: ReturnType<typeof useKeywordAnalysis>) {
  const { source, lists, keywords, isRunning, change, analyze } = analysis;
  // Prefixes the ids that connect labels, fields and the keyword count, so they stay unique on the
  // page.
  const id = useId();
  // With a saved list as the source, the keywords field is disabled and shows the list's keywords
  // joined by commas. The user's own text stays in the state and reappears when the source is
  // switched back.
  const hasOwnKeywords = source === OWN_KEYWORDS;
  // Exactly 500 keywords are still allowed. From 501 on, the count turns negative in color and
  // asks the user to remove some, and the hook sends nothing.
  const hasTooManyKeywords = keywords.length > MAX_KEYWORDS;
  return (
    <form
      className="grid grid-cols-[9rem_minmax(0,1fr)] items-start gap-x-3 gap-y-2 @2xl:grid-cols-[9rem_14rem_minmax(0,1fr)]"
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself, which would reload the page and lose
        // the input.
        event.preventDefault();
        analyze();
      }}
    >
      <FormField label="ASIN" htmlFor={`${id}-asin`}>
        <AsinInput
          id={`${id}-asin`}
          value={analysis.asinText}
          onChange={(asinText) => change({ asinText })}
        />
      </FormField>
      <FormField label="Keywords from" htmlFor={`${id}-source`}>
        <NativeSelect
          id={`${id}-source`}
          value={source}
          onChange={({ target }) => change({ source: target.value })}
        >
          <option value={OWN_KEYWORDS}>Enter your own keywords</option>
          {lists.map((list) => (
            <option key={list.id} value={list.id}>
              {list.name} ({list.keywords?.length ?? 0})
            </option>
          ))}
          {/* Without this option, the browser would preselect the first one, so the user couldn't choose it. */}
          {!hasOwnKeywords && !lists.some((list) => list.id === source) && (
            <option hidden value={source}>
              Deleted list
            </option>
          )}
        </NativeSelect>
      </FormField>
      <FormField
        label={hasOwnKeywords ? "Keywords" : "Keywords (from the list)"}
        htmlFor={`${id}-keywords`}
        className="@max-2xl:col-span-full"
      >
        <Input
          id={`${id}-keywords`}
          aria-describedby={`${id}-count`}
          placeholder="steel spatula, heat resistant, dishwasher safe"
          onPaste={pasteAsList}
          autoComplete="off"
          disabled={!hasOwnKeywords}
          value={hasOwnKeywords ? analysis.ownText : keywords.join(", ")}
          onChange={({ target }) => change({ ownText: target.value })}
          onBlur={analyze}
        />
        <p
          id={`${id}-count`}
          aria-live="polite"
          className={`text-label ${hasTooManyKeywords ? "text-negative" : "text-ink-3"}`}
        >
          {formatInteger(keywords.length)} of up to {MAX_KEYWORDS} keywords
          {hasTooManyKeywords && ": remove some to analyze"}
        </p>
      </FormField>
      <p role="status" className="col-span-full flex items-center gap-2 text-ink-2 text-label">
        {isRunning && <Spinner />}
        {isRunning
          ? "Reading the listing's public text from Amazon…"
          : analysis.canAnalyze
            ? "Reads the listing's public text from Amazon once the ASIN and keywords are complete (once per change)."
            : "Enter a 10-character ASIN and at least one keyword: the check runs by itself."}
      </p>
      <button type="submit" tabIndex={-1} className="sr-only">
        Analyze listing
      </button>
    </form>
  );
}
