import { useQuery } from "@tanstack/react-query";
import { useState } from "react";

export interface Answer<Question, Data> {
  /** The last answer there was, with what it was given to. */
  last?: { question: Question; data: Data };
  /** There is none yet to what is asked now. */
  outdated: boolean;
  fetching: boolean;
  error: unknown;
  retry: () => void;
}

/**
 * The answer to a question that changes while somebody types. It stays until the next one is there, and is
 * kept under its whole question, so that a late one never stands for other inputs.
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
