import { replaceEqualDeep } from "@tanstack/react-query";
import { useEffect, useState } from "react";
import { toast } from "sonner";
import { z } from "zod";
import { newIdempotencyKey } from "#core/api/idempotency.ts";
import { shipmentKeys, shipmentsApi } from "#core/api/operations/shipments.ts";
import type { PlanItem, ShipmentPlan } from "#core/api/records/shipments.ts";
import { ASK_AGAIN_MS, mayPass } from "#core/session/recovery.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { useUnsent } from "#core/session/unsent.ts";
import { isSame } from "#ui/form/values.ts";
import { toNumberOrNull } from "#ui/format.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { endWaiting, tellWaiting } from "#ui/status/failure-toasts.ts";
import { forgetIfGone, shipmentErrorMessage } from "../parts/shipment-error.ts";
import { usePlanEntry } from "../parts/use-plan-entry.ts";
import { usePlanWriteOptions } from "../parts/use-plan-writes.ts";

const NOT_SAVED = "items-not-saved";

const VALUE = z.union([z.string(), z.number(), z.null()]);

const EDIT = z.object({
  itemId: z.string(),
  field: z.enum(["quantity", "units_per_box", "boxes", "unit_cost", "purchase_date", "expiration"]),
  value: VALUE,
  /** What it may replace: the value it began from, and its own earlier ones. */
  replaces: z.array(VALUE),
  /** Of its request. Sent again, that does nothing if it arrived before: a colleague may have put the old value back. */
  key: z.string().optional(),
});

export type ItemEdit = z.infer<typeof EDIT>;
export type ItemEdits = ReturnType<typeof useItemEdits>;

/** The service writes "7.5" as "7.50". */
const meaningOf = (value: ItemEdit["value"]) => toNumberOrNull(value) ?? value;

/** A product as its fields show it, with what isn't saved yet. */
export const asTyped = (item: PlanItem, waiting: readonly ItemEdit[] = []): PlanItem => ({
  ...item,
  ...Object.fromEntries(waiting.map(({ field, value }) => [field, value])),
});

/** What is typed into the fields of a plan's products. Through an outage it is kept, and sent again from any step. */
export function useItemEdits(planId: string) {
  const unsent = useUnsent("items");
  const entry = usePlanEntry(planId);
  const [isCurrent] = useState(rememberSession);
  const kept = () => z.array(EDIT).safeParse(unsent?.get(planId)).data ?? [];
  const isKept = (edit: ItemEdit) => kept().some((other) => isSame(other, edit));
  const byItem = () => ({ ...Object.groupBy(kept(), ({ itemId }) => itemId) });
  const [waiting, setWaiting] = useState(byItem);

  function keep(edits: ItemEdit[]) {
    unsent?.set(planId, edits.length > 0 ? edits : null);
    if (unsent?.ids().length === 0) endWaiting("items");
    setWaiting((now) => replaceEqualDeep(now, byItem()));
  }
  const drop = (edit: ItemEdit) => keep(kept().filter((other) => !isSame(other, edit)));

  const patch = useWrite({
    // The next view of the plan knows what is on its way, and what has failed.
    key: [...shipmentKeys.plan(planId), "edits"],
    isKept: true,
    ...usePlanWriteOptions(planId, ({ itemId, field, value, key }: ItemEdit) =>
      shipmentsApi.patchItem(
        planId,
        itemId,
        value === null ? { clear_expiration: true } : { [field]: value },
        key,
      ),
    ),
    fails(error) {
      const words = shipmentErrorMessage(error, "Couldn't save");
      if (!unsent || !mayPass(error)) return words;
      tellWaiting("items", words);
      return false;
    },
  });

  async function send(edit: ItemEdit) {
    try {
      await patch.runAsync(edit);
    } catch (error) {
      if (unsent && mayPass(error)) return;
      drop(edit);
      throw error;
    }
    drop(edit);
  }

  /** Rejects where the edit is neither saved nor waits. */
  const save = useLatestCallback(
    async (item: PlanItem, field: ItemEdit["field"], value: ItemEdit["value"]) => {
      const edits = kept();
      const earlier = edits.find((edit) => edit.itemId === item.id && edit.field === field);
      if (!isCurrent() || meaningOf(value) === meaningOf(earlier ? earlier.value : item[field])) return;
      const replaces = [item[field], ...(earlier ? [...earlier.replaces, earlier.value] : [])];
      const edit = { itemId: item.id, field, value, replaces, key: newIdempotencyKey() };
      keep([...edits.filter((other) => other !== earlier), edit]);
      await send(edit);
    },
  );

  /** Rejects where the edit is given up, and has said why by then. */
  async function resend(edit: ItemEdit, { items }: ShipmentPlan) {
    const item = items.find(({ id }) => id === edit.itemId);
    const isStored = (value: ItemEdit["value"]) => item && meaningOf(value) === meaningOf(item[edit.field]);
    if (!item || isStored(edit.value)) return drop(edit);
    // The answer may be the one of then.
    if (edit.replaces.some(isStored)) return send(edit).then(entry.readAgain);
    drop(edit);
    const words = `Your edit of ${item.seller_sku} wasn't saved: it was changed elsewhere meanwhile`;
    toast.error(words);
    throw new Error(words);
  }

  /** Sends what waits, and answers whether the service has it all now. */
  const flush = useLatestCallback(async () => {
    const due = kept();
    keep(due);
    if (due.length === 0) return true;
    const plan = await entry.fetchAfresh().catch(forgetIfGone(() => keep([])));
    if (!plan || !isCurrent()) return false;
    const ends = await Promise.allSettled(due.filter(isKept).map((edit) => resend(edit, plan)));
    return ends.every(({ status }) => status === "fulfilled") && kept().length === 0;
  });
  const sendAgain = useLatestCallback(() => patch.pending || flush());
  // biome-ignore lint/correctness/useExhaustiveDependencies: at once when the workspace is known
  useEffect(() => {
    void sendAgain();
    const timer = setInterval(sendAgain, ASK_AGAIN_MS);
    return () => clearInterval(timer);
  }, [sendAgain, unsent]);

  return { waiting, save, flush };
}

/** Amazon locks the products as the service has them. Where an edit is missing there, this says so and answers false. */
export async function saveItemsFirst({ flush }: ItemEdits): Promise<boolean> {
  const isSaved = await flush();
  if (isSaved) toast.dismiss(NOT_SAVED);
  else toast.error("An edit of the products isn't saved, so nothing was sent to Amazon.", { id: NOT_SAVED });
  return isSaved;
}
