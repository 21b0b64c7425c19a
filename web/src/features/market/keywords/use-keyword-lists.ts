/*
 * Loads the saved keyword lists under one query key, so all callers share them.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";

export const useKeywordLists = () => useQuery({ queryKey: qk.keywordLists, queryFn: endpoints.keywordLists });
