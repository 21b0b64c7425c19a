/*
 * Subscribes a component to the Keepa status query through React Query.
 */
import { useQuery } from "@tanstack/react-query";
import { keepaStatusQuery } from "#core/api/queries.ts";

export const useKeepaStatus = () => useQuery(keepaStatusQuery);
