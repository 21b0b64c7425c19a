import { useEffect, useEffectEvent, useState, useSyncExternalStore } from "react";
import { toast } from "sonner";
import { isRecord, isRefused } from "#core/api/api-error.ts";
import { shipmentsApi } from "#core/api/operations/shipments.ts";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { ASK_AGAIN_MS } from "#core/page/recovery.ts";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { createStore } from "#core/page/store.ts";
import { beforeLeaving } from "#core/session/leaving.ts";
import { rememberSession, wasSessionCutOff, workspaceInUse } from "#core/session/session-store.ts";
import { type Unsent, useUnsent } from "#core/session/unsent.ts";
import { useHeldWindow, useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { planHref } from "../parts/links.ts";
import { shipmentErrorMessage } from "../parts/shipment-error.ts";
import { usePlanEntry } from "../parts/use-plan-entry.ts";
import {
  BoxAutosave,
  type BoxSave,
  type BoxSaveFailure,
  type BoxSaveResult,
  type BoxSaveStatus,
} from "./box-autosave.ts";
import { tellDropped, tellMoved, tellUnsavedBoxes, unsavedBoxesToast } from "./box-messages.ts";
import { keepBoxes, keptBoxes } from "./kept-boxes.ts";

const boxSaveErrorText = (error: unknown) => shipmentErrorMessage(error, "The boxes couldn't be saved");

function failedSave(failure: unknown): BoxSaveFailure {
  const error = boxSaveErrorText(failure);
  if (!isRefused(failure)) return { error, failure: "lost" };
  const { code, revision } = isRecord(failure.detail) ? failure.detail : { code: null, revision: null };
  return failure.status === 409 && code === "conflict"
    ? { error, failure: "conflict", revision: typeof revision === "number" ? revision : null }
    : { error, failure: "refused" };
}

type PlanEntry = ReturnType<typeof usePlanEntry>;

/** Whether saving has stopped because of a failure or a conflict. */
export const isStuck = (status: BoxSaveStatus) => status === "failed" || status === "conflict";
/** Whether the user has to act. Saves that got no response are retried automatically. */
const needsPerson = ({ status, sent }: ReturnType<BoxAutosave["get"]>) => isStuck(status) && !sent;

/** Saves pending edits. If that fails, shows an error and returns false. */
export async function saveBoxesFirst(
  store: BoxAutosave,
  otherwise = "The boxes aren't saved yet: retry or discard first.",
  /** Opens the step that shows the boxes. Omit this if the current step shows them. */
  goToBoxes?: () => void,
): Promise<boolean> {
  const { status } = await store.flush();
  const action = goToBoxes && { label: "Back to boxes", onClick: goToBoxes };
  if (status !== "saved") toast.error(otherwise, { id: "boxes-not-saved", action });
  return status === "saved";
}

interface OpenBoxes {
  planId: string;
  isCurrent: () => boolean;
  store: BoxAutosave;
}

/**
 * Boxes that are still being saved after the user left their page. If the user returns, the page uses these boxes
 * again.
 */
const left = createStore<readonly OpenBoxes[]>([]);
const takeBack = (boxes: OpenBoxes) => left.set(left.get().filter((it) => it !== boxes));

/** Creates boxes that can still be saved after their page is closed. */
function openBoxes(plan: ShipmentPlan, entry: PlanEntry): OpenBoxes {
  const workspaceId = workspaceInUse();
  async function save({ boxes, revision, key, isRepeat }: BoxSave): Promise<BoxSaveResult> {
    try {
      const saved = await entry.write(
        () => shipmentsApi.putBoxes(plan.id, boxes, revision, { key, workspaceId }),
        { mayBeOld: isRepeat },
      );
      tellDropped(boxes, saved);
      toast.dismiss(unsavedBoxesToast(plan.id));
      return { plan: saved };
    } catch (error) {
      const result = failedSave(error);
      if (result.failure !== "conflict") return result;
      const now = await entry.fetchLatest().catch(() => undefined);
      if (now) tellDropped(boxes, now);
      return { ...result, now };
    }
  }
  const store = new BoxAutosave(plan, save, { onMoved: (numbers) => tellMoved(plan, numbers) });
  return { planId: plan.id, isCurrent: rememberSession(), store };
}

/** Loads and saves the boxes of the open plan. An edit only rerenders components that subscribe to the store. */
export function useBoxAutosave(plan: ShipmentPlan) {
  const entry = usePlanEntry(plan.id);
  const [opened] = useState(
    () =>
      left.get().find(({ planId, isCurrent }) => planId === plan.id && isCurrent()) ?? openBoxes(plan, entry),
  );
  const { store } = opened;
  const status = useSyncExternalStore(store.subscribe, () => store.get().status);

  // Ignore changes from the service while there are unsaved edits, and show them once everything is saved.
  const isSaved = status === "saved";
  useEffect(() => {
    if (!isSaved) return;
    const { boxes } = store.get();
    store.serverPlan(plan);
    if (store.get().boxes !== boxes) tellDropped(boxes, plan);
  }, [store, plan, isSaved]);

  const unsent = useUnsent("boxes");
  const navigate = useAppNavigate();
  const { id, editable_boxes, locked_reason } = plan;
  const resume = useEffectEvent(() => {
    const kept = keptBoxes(unsent, id);
    if (!kept) return;
    if (store.shows(kept.boxes)) toast.dismiss(unsavedBoxesToast(id));
    else if (editable_boxes) store.resume(kept);
    else tellUnsavedBoxes(id, locked_reason);
  });
  useEffect(() => {
    takeBack(opened);
    resume();
    const stopGuarding = beforeLeaving(() => {
      void store.flush();
      keepBoxes(unsent, id, store);
    });
    return () => {
      stopGuarding();
      void saveOnLeaving(opened, unsent, () => navigate(planHref(id)));
    };
  }, [opened, store, unsent, id, navigate]);
  const sent = useSyncExternalStore(store.subscribe, () => store.get().sent);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs on each save, not on each keystroke
  useEffect(() => keepBoxes(unsent, id, store), [store, unsent, id, status, sent]);

  useEffect(() => {
    const timer = setInterval(() => store.get().sent && store.retry(), ASK_AGAIN_MS);
    return () => clearInterval(timer);
  }, [store]);

  useHeldWindow(!isSaved);
  useUnsavedChanges(!isSaved, "Box packing");
  const releaseGuard = useLeaveGuard(needsPerson(store.get()), "this shipment's boxes");

  return {
    store,
    /** Call this after deleting the plan, so that the page neither saves its boxes nor asks the user about them. */
    abandon() {
      store.discard(plan);
      releaseGuard();
    },
  };
}

async function saveOnLeaving(opened: OpenBoxes, unsent: Unsent | null, openAgain: () => void): Promise<void> {
  const { store, planId } = opened;
  // The user has already chosen to discard these boxes, unless the session ended unexpectedly.
  if (needsPerson(store.get()) && !wasSessionCutOff()) return unsent?.set(planId, null);
  const saving = store.flush();
  keepBoxes(unsent, planId, store);
  left.set([...left.get(), opened]);
  const { status, error } = await saving;
  // If the user has returned to the page, the page saves these boxes and reports errors.
  if (!left.get().includes(opened)) return;
  takeBack(opened);
  keepBoxes(unsent, planId, store);
  if (isStuck(status)) tellUnsavedBoxes(planId, error, openAgain);
}
