/*
 * Reads the settings templates, which stay fresh in the cache until something invalidates them.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";

export const useSettingsTemplates = () =>
  useQuery({
    queryKey: qk.settingsTemplates,
    queryFn: () => endpoints.getSettingsTemplates(),
    staleTime: Infinity,
  });
