/*
 * Provides the query and the writes for Google Sheets targets: create, send leads, autosave and
 * remove. The writes all invalidate the same query, so the list of targets follows each change. A
 * missing Google connection is kept apart from other failures: creating a target returns it as a
 * flag, and sending leads gives no error text for it.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { toast } from "sonner";
import { needsConnection } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { SheetsSyncResult, SheetsTarget } from "#core/api/records/integrations.ts";
import { pluralize } from "#shared/format.ts";
import { openExternalLink } from "#ui/external.ts";
import { useForm } from "#ui/form/use-form.ts";
import { useAutosave } from "#ui/hooks/use-autosave.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";
import { EMPTY_SHEETS_TARGET_FORM, sheetsTargetSchema } from "./sheets-target-form.ts";

const AFFECTED_QUERIES = [qk.sheetsTargets];

/**
 * For a minute, a newly mounted component reuses the cached list unless a write has invalidated
 * it. Pass false to hold the request back.
 */
export const useSheetsTargets = (enabled = true) =>
  useQuery({
    queryKey: qk.sheetsTargets,
    // Wrapped so that the query's context doesn't reach the endpoint as an argument.
    queryFn: () => endpoints.sheetsTargets(),
    staleTime: 60_000,
    enabled,
  });

const ADD_ERROR_MESSAGE = "Couldn't add the sheet";

/** The form for a new sheet. After a failed save, either `needsConnect` or `error` is set. */
export function useCreateSheetsTarget(onCreated?: (target: SheetsTarget) => void) {
  // The raw error of the last attempt, from which both results below are derived. `onSubmit`
  // clears it, so an old message doesn't outlive the next try.
  const [failure, setFailure] = useState<unknown>(null);
  const form = useForm({
    unsavedName: "this sheet",
    schema: sheetsTargetSchema,
    defaults: EMPTY_SHEETS_TARGET_FORM,
    onSubmit: () => setFailure(null),
    send: endpoints.createSheetsTarget,
    // Empties the form after a successful save, ready for another sheet. A failed save keeps what
    // was typed.
    getNextValues: () => EMPTY_SHEETS_TARGET_FORM,
    invalidates: AFFECTED_QUERIES,
    successMessage: ({ name }) => `${name} is ready`,
    errorMessage: ADD_ERROR_MESSAGE,
    onSuccess: (target) => onCreated?.(target),
    onError: (error) => setFailure(error),
  });
  const needsConnect = needsConnection(failure);
  return {
    form,
    needsConnect,
    error: failure && !needsConnect ? getServiceMessage(failure, ADD_ERROR_MESSAGE) : null,
  };
}

export function sheetsSendMessage(
  name: string,
  { updated, appended, collapsed, not_found }: Omit<SheetsSyncResult, "url">,
): string {
  // Collapsed and missing leads don't count as sent: 3 updated, 2 appended and 4 collapsed give
  // "Sent 5 leads", and the 4 get a sentence of their own.
  const sent = updated + appended;
  // A count of 0 leaves a 0 in the array, which the filter removes, so no stray "0" ends up in the
  // message.
  return [
    `Sent ${sent} ${pluralize(sent, "lead")} to ${name} (${updated} updated, ${appended} new)`,
    collapsed && `${collapsed} other ${pluralize(collapsed, "lead")} for the same ASIN: newest kept`,
    not_found && `${not_found} selected ${not_found === 1 ? "lead was" : "leads were"} not found`,
  ]
    .filter(Boolean)
    .join(". ");
}

/** Sends all leads if `leadIds` is undefined. */
export const useSendLeadsToSheet = (leadIds?: string[]) =>
  useWrite({
    send: ({ id }: Pick<SheetsTarget, "id" | "name">) => endpoints.syncSheetsTarget(id, leadIds),
    invalidates: AFFECTED_QUERIES,
    // Yields false instead of a text when Google isn't connected, so this hook words only the
    // other failures.
    errorMessage: (error) =>
      !needsConnection(error) && getServiceMessage(error, "Couldn't send to the sheet"),
    // The name comes from the target passed to `send`, the counts and the URL from the response.
    onSuccess: (result, { name }) =>
      toast.success(sheetsSendMessage(name, result), {
        action: { label: "Open", onClick: () => openExternalLink(result.url) },
      }),
  });

/**
 * Extends the list's key with the target's ID, so two targets never share a key.
 */
export const useSheetsTargetAutosave = (target: SheetsTarget) =>
  useAutosave(target, {
    key: [...qk.sheetsTargets, target.id],
    send: (changes: Partial<Pick<SheetsTarget, "name" | "scope">>) =>
      endpoints.updateSheetsTarget(target.id, changes),
    invalidates: AFFECTED_QUERIES,
  });

export const useRemoveSheetsTarget = () =>
  useWrite({ send: endpoints.deleteSheetsTarget, invalidates: AFFECTED_QUERIES });
