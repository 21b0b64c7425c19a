import { useRef, useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import { looksLikeAsin } from "#ui/controls/typed-text.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { splitKeywords } from "../parts/typed-text.ts";
import { useKeywordLists } from "./use-keyword-lists.ts";

/** The source for keywords that aren't from a saved list. */
export const OWN_KEYWORDS = "__adhoc__";
export const MOST_KEYWORDS = 500;

interface Question {
  asin: string;
  keywords: string[];
}

const isReady = ({ asin, keywords }: Question) =>
  looksLikeAsin(asin) && keywords.length > 0 && keywords.length <= MOST_KEYWORDS;

/** The state of the analysis form. It runs the analysis automatically, once per change. */
export function useKeywordAnalysis() {
  const { data: lists = [] } = useKeywordLists();
  const [fields, setFields] = useState({ asinText: "", source: OWN_KEYWORDS, ownText: "" });
  const lastSent = useRef<string>(undefined);
  const write = useWrite({
    send: ({ asin, keywords }: Question) => endpoints.analyzeListing(asin, keywords),
    fails: false,
  });

  const questionOf = ({ asinText, source, ownText }: typeof fields): Question => ({
    asin: asinText.trim(),
    keywords:
      source === OWN_KEYWORDS
        ? splitKeywords(ownText)
        : (lists.find(({ id }) => id === source)?.keywords ?? []),
  });
  const question = questionOf(fields);

  function send(asked: Question, force = false) {
    const spelled = JSON.stringify(asked);
    if (!isReady(asked) || write.pending || (!force && spelled === lastSent.current)) return;
    lastSent.current = spelled;
    write.run(asked);
  }

  function change(changes: Partial<typeof fields>) {
    const next = { ...fields, ...changes };
    setFields(next);
    const asked = questionOf(next);
    if (asked.asin !== question.asin || next.source !== fields.source) send(asked);
  }

  return {
    ...fields,
    lists,
    keywords: question.keywords,
    ready: isReady(question),
    running: write.pending,
    result: write.answer,
    error: write.error,
    change,
    analyze: () => send(question),
    analyzeAgain: () => send(question, true),
  };
}
