import type { UseQueryResult } from "@tanstack/react-query";
import type { ReactNode } from "react";
import { ErrorState } from "./states.tsx";

interface AnsweredProps<Answer> {
  query: UseQueryResult<Answer>;
  /** What failed to load, should it fail. */
  thing: string;
  loading: ReactNode;
  children: (answer: Answer) => ReactNode;
}

/** A query's answer, or what stands in its place until there is one. */
export function Answered<Answer>({ query, thing, loading, children }: AnsweredProps<Answer>) {
  if (query.data !== undefined) return children(query.data);
  return query.isError ? <ErrorState error={query.error} thing={thing} onRetry={query.refetch} /> : loading;
}
