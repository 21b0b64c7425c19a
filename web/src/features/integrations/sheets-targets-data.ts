import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { toast } from "sonner";
import { needsConnection } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { SheetsSyncResult, SheetsTarget } from "#core/api/records/integrations.ts";
import { plural } from "#shared/format.ts";
import { openExternalLink } from "#ui/external.ts";
import { useForm } from "#ui/form/use-form.ts";
import { useChoices } from "#ui/hooks/use-choices.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { failureText } from "#ui/status/failure-toasts.ts";
import { EMPTY_SHEETS_TARGET_FORM, sheetsTargetSchema } from "./sheets-target-form.ts";

const refreshes = [qk.sheetsTargets];

export const useSheetsTargets = (enabled = true) =>
  useQuery({
    queryKey: qk.sheetsTargets,
    queryFn: () => endpoints.sheetsTargets(),
    staleTime: 60_000,
    enabled,
  });

const NOT_ADDED = "Couldn't add the sheet";

/** The form for a new sheet. After a failed save, either `needsConnect` or `error` is set. */
export function useCreateSheetsTarget(onCreated?: (target: SheetsTarget) => void) {
  const [failure, setFailure] = useState<unknown>(null);
  const form = useForm({
    unsaved: "this sheet",
    schema: sheetsTargetSchema,
    defaults: EMPTY_SHEETS_TARGET_FORM,
    onSubmit: () => setFailure(null),
    send: endpoints.createSheetsTarget,
    empties: () => EMPTY_SHEETS_TARGET_FORM,
    refreshes,
    says: ({ name }) => `${name} is ready`,
    fails: NOT_ADDED,
    onSuccess: (target) => onCreated?.(target),
    onError: (error) => setFailure(error),
  });
  const needsConnect = needsConnection(failure);
  return { form, needsConnect, error: failure && !needsConnect ? failureText(failure, NOT_ADDED) : null };
}

export function sheetsSendMessage(
  name: string,
  { updated, appended, collapsed, not_found }: Omit<SheetsSyncResult, "url">,
): string {
  const sent = updated + appended;
  return [
    `Sent ${sent} ${plural(sent, "lead")} to ${name} (${updated} updated, ${appended} new)`,
    collapsed && `${collapsed} other ${plural(collapsed, "lead")} for the same ASIN: newest kept`,
    not_found && `${not_found} selected ${not_found === 1 ? "lead was" : "leads were"} not found`,
  ]
    .filter(Boolean)
    .join(". ");
}

/** Sends all leads if `leadIds` is undefined. */
export const useSendLeadsToSheet = (leadIds?: string[]) =>
  useWrite({
    send: ({ id }: Pick<SheetsTarget, "id" | "name">) => endpoints.syncSheetsTarget(id, leadIds),
    refreshes,
    fails: (error) => !needsConnection(error) && failureText(error, "Couldn't send to the sheet"),
    onSuccess: (result, { name }) =>
      toast.success(sheetsSendMessage(name, result), {
        action: { label: "Open", onClick: () => openExternalLink(result.url) },
      }),
  });

export const useSheetsTargetChoices = (target: SheetsTarget) =>
  useChoices(target, {
    key: [...qk.sheetsTargets, target.id],
    send: (changes: Partial<Pick<SheetsTarget, "name" | "scope">>) =>
      endpoints.updateSheetsTarget(target.id, changes),
    refreshes,
  });

export const useRemoveSheetsTarget = () => useWrite({ send: endpoints.deleteSheetsTarget, refreshes });
