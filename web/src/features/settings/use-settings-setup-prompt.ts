/*
 * Decides when the setup prompt is open and what its actions do. A pending flag in the user's
 * record opens it; opening it loads the sourcing settings for the template's name and clears the
 * flag, first in the cache and then at the service. From then on the local stage alone keeps the
 * prompt open, so clearing the flag doesn't close it.
 */
import { useQuery, useQueryClient } from "@tanstack/react-query";
import { useEffect, useState } from "react";
import { isRecord } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { sourcingSettingsQuery } from "#core/api/queries.ts";
import type { SettingsTemplateId } from "#core/api/records/sourcing.ts";
import { useAppRouter } from "#core/page/router-hooks.ts";
import { useOptionalAuth } from "#core/session/use-optional-auth.ts";
import { scrollToTargetsSection } from "./frame/targets-section.ts";

export const SETTINGS_TEMPLATE_NAMES: Partial<Record<string, string>> = {
  oa: "Online Arbitrage",
  ra: "Retail Arbitrage",
  wholesale: "Wholesale",
  private_label: "Private Label",
  used_books: "Used Books",
} satisfies Record<SettingsTemplateId, string>;

const isSetupPending = (record: unknown): record is object =>
  isRecord(record) && record.settings_setup_pending === true;

/** Shows new users, once, which targets and costs their figures are based on. */
export function useSettingsSetupPrompt(active = true) {
  const queryClient = useQueryClient();
  const router = useAppRouter();
  const me = useOptionalAuth()?.me;
  const [stage, setStage] = useState<"waiting" | "open" | "closed">("waiting");
  // Setting state while rendering makes React render again at once. The check for "waiting"
  // prevents an endless loop and keeps a closed prompt from opening again.
  if (stage === "waiting" && active && isSetupPending(me)) setStage("open");
  const isOpen = stage === "open";

  const settings = useQuery({ ...sourcingSettingsQuery, enabled: isOpen });

  useEffect(() => {
    const meFilters = { queryKey: qk.me };
    // Do nothing if another prompt, opened at the same time, has already told the service and updated the cache.
    if (!isOpen || !queryClient.getQueriesData(meFilters).some(([, record]) => isSetupPending(record)))
      return;
    // Returning undefined leaves a cache entry as it is, so records that aren't pending aren't
    // touched.
    queryClient.setQueriesData(meFilters, (record) =>
      isSetupPending(record) ? { ...record, settings_setup_pending: false } : undefined,
    );
    // A failed request isn't shown to the user, and the cached flag stays cleared.
    endpoints.markSettingsSetupSeen().catch(() => {});
  }, [isOpen, queryClient]);

  const dismiss = () => setStage("closed");
  return {
    open: isOpen,
    templateName: SETTINGS_TEMPLATE_NAMES[settings.data?.settings_template ?? "oa"] ?? "your own",
    dismiss,
    setUp() {
      dismiss();
      router.push("/settings");
      scrollToTargetsSection();
    },
  };
}
