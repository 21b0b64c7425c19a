import { useQuery } from "@tanstack/react-query";
import { useState } from "react";

export interface Answer<Question, Data> {
  /** The latest answer, and the question it belongs to. */
  last?: { question: Question; data: Data };
  /** Whether the current question hasn't been answered yet. */
  outdated: boolean;
  fetching: boolean;
  error: unknown;
  retry: () => void;
}

/**
 * Answers a question that changes while the user types. The last answer stays until the next one arrives. Each answer
 * is cached under its full question, so a late one is never shown for other inputs.
 */
export function useAnswer<Question, Data>(
  subject: string,
  question: Question | null,
  ask: (question: Question, signal: AbortSignal) => Promise<Data>,
): Answer<Question, Data> {
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: ["calculator", subject, question],
    queryFn: ({ signal }) => ask(question!, signal),
    enabled: question !== null,
  });
  const [last, setLast] = useState<Answer<Question, Data>["last"]>();
  if (question && data !== undefined && data !== last?.data) setLast({ question, data });
  return { last, outdated: data === undefined, fetching: isFetching, error, retry: () => void refetch() };
}
