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

const isPending = (record: unknown): record is object =>
  isRecord(record) && record.settings_setup_pending === true;

/** Shows new users, once, which targets and costs their figures are based on. */
export function useSettingsSetupPrompt(active = true) {
  const cache = useQueryClient();
  const router = useAppRouter();
  const me = useOptionalAuth()?.me;
  const [stage, setStage] = useState<"waiting" | "open" | "closed">("waiting");
  if (stage === "waiting" && active && isPending(me)) setStage("open");
  const open = stage === "open";

  const settings = useQuery({ ...sourcingSettingsQuery, enabled: open });

  useEffect(() => {
    const records = { queryKey: qk.me };
    // Do nothing if another prompt, opened at the same time, has already told the service and updated the cache.
    if (!open || !cache.getQueriesData(records).some(([, record]) => isPending(record))) return;
    cache.setQueriesData(records, (record) =>
      isPending(record) ? { ...record, settings_setup_pending: false } : undefined,
    );
    endpoints.markSettingsSetupSeen().catch(() => {});
  }, [open, cache]);

  const dismiss = () => setStage("closed");
  return {
    open,
    templateName: SETTINGS_TEMPLATE_NAMES[settings.data?.settings_template ?? "oa"] ?? "your own",
    dismiss,
    setUp() {
      dismiss();
      router.push("/settings");
      scrollToTargetsSection();
    },
  };
}
