import { useQuery } from "@tanstack/react-query";
import { keepaApi, keepaKeys } from "#core/api/operations/keepa.ts";

export const useKeepaStatus = () =>
  useQuery({ queryKey: keepaKeys.status, queryFn: () => keepaApi.status() });
