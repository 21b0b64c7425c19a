/*
 * Holds the fields of the keyword analysis form and sends the analysis when the input is complete
 * and differs from the last one sent. A changed ASIN or source triggers a run directly, while
 * typed keywords wait for an explicit call. All paths go through one function that applies these
 * rules.
 */
import { useRef, useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import { looksLikeAsin } from "#ui/controls/typed-text.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { splitKeywords } from "../parts/typed-text.ts";
import { useKeywordLists } from "./use-keyword-lists.ts";

/** The source for keywords that aren't from a saved list. */
export const OWN_KEYWORDS = "__adhoc__";
export const MAX_KEYWORDS = 500;

interface AnalysisInput {
  asin: string;
  keywords: string[];
}

const isComplete = ({ asin, keywords }: AnalysisInput) =>
  looksLikeAsin(asin) && keywords.length > 0 && keywords.length <= MAX_KEYWORDS;

/** The state of the analysis form. It runs the analysis automatically, once per change. */
export function useKeywordAnalysis() {
  const { data: lists = [] } = useKeywordLists();
  const [fields, setFields] = useState({ asinText: "", source: OWN_KEYWORDS, ownText: "" });
  // The last input that was sent, as JSON, so that arrays compare by content. A ref is enough
  // because nothing on screen depends on it.
  const lastInput = useRef<string>(undefined);
  const analysis = useWrite({
    send: ({ asin, keywords }: AnalysisInput) => endpoints.analyzeListing(asin, keywords),
    errorMessage: false,
  });

  // Takes the fields as an argument because new state is only visible in the next render. A source
  // that matches no list gives no keywords, which makes the input incomplete.
  const getInput = ({ asinText, source, ownText }: typeof fields): AnalysisInput => ({
    asin: asinText.trim(),
    keywords:
      source === OWN_KEYWORDS
        ? splitKeywords(ownText)
        : (lists.find(({ id }) => id === source)?.keywords ?? []),
  });
  const currentInput = getInput(fields);

  function runAnalysis(input: AnalysisInput, { force = false } = {}) {
    const serializedInput = JSON.stringify(input);
    const isRepeated = serializedInput === lastInput.current;
    if (!isComplete(input) || analysis.pending) return;
    if (isRepeated && !force) return;
    // Recorded only when a run starts, so input turned away during a pending run can still be sent
    // later. A failed run stays recorded and needs a forced one to repeat it.
    lastInput.current = serializedInput;
    analysis.run(input);
  }

  function change(changes: Partial<typeof fields>) {
    const nextFields = { ...fields, ...changes };
    setFields(nextFields);
    const nextInput = getInput(nextFields);
    // Typed keywords are analyzed when the user leaves the field.
    if (nextInput.asin !== currentInput.asin || nextFields.source !== fields.source) runAnalysis(nextInput);
  }

  return {
    ...fields,
    lists,
    keywords: currentInput.keywords,
    canAnalyze: isComplete(currentInput),
    isRunning: analysis.pending,
    result: analysis.data,
    error: analysis.error,
    change,
    analyze: () => runAnalysis(currentInput),
    analyzeAgain: () => runAnalysis(currentInput, { force: true }),
  };
}
