import { useEffect, useEffectEvent, useState, useSyncExternalStore } from "react";
import { toast } from "sonner";
import { isRecord, isRejectedWrite } from "#core/api/api-error.ts";
import { shipmentsApi } from "#core/api/operations/shipments.ts";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { RETRY_INTERVAL_MS } from "#core/page/recovery.ts";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { createStore } from "#core/page/store.ts";
import { onBeforeLeave } from "#core/session/leaving.ts";
import { createSessionCheck, getActiveWorkspaceId, wasSessionCutOff } from "#core/session/session-store.ts";
import { type UnsentEdits, useUnsentEdits } from "#core/session/unsent.ts";
import { useLeaveGuard, useWindowGuard } from "#ui/hooks/use-leave-guard.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { getPlanUrl } from "../parts/links.ts";
import { shipmentErrorMessage } from "../parts/shipment-error.ts";
import { usePlanCache } from "../parts/use-plan-cache.ts";
import {
  BoxAutosave,
  type BoxSave,
  type BoxSaveFailure,
  type BoxSaveResult,
  type BoxSaveStatus,
} from "./box-autosave.ts";
import {
  getUnsavedBoxesToastId,
  showMovedBoxesToast,
  showRemovedProductsToast,
  showUnsavedBoxesToast,
} from "./box-messages.ts";
import { readUnsentBoxes, storeUnsentBoxes } from "./unsent-boxes.ts";

const boxSaveErrorText = (error: unknown) => shipmentErrorMessage(error, "The boxes couldn't be saved");

function toSaveFailure(cause: unknown): BoxSaveFailure {
  const error = boxSaveErrorText(cause);
  if (!isRejectedWrite(cause)) return { error, failure: "lost" };
  const { code, revision } = isRecord(cause.detail) ? cause.detail : { code: null, revision: null };
  return cause.status === 409 && code === "conflict"
    ? { error, failure: "conflict", revision: typeof revision === "number" ? revision : null }
    : { error, failure: "refused" };
}

type PlanCache = ReturnType<typeof usePlanCache>;

/** Whether saving has stopped because of a failure or a conflict. */
export const isStuck = (status: BoxSaveStatus) => status === "failed" || status === "conflict";
/** Whether the user has to act. Saves that got no response are retried automatically. */
const needsUserAction = ({ status, unconfirmedSave }: ReturnType<BoxAutosave["get"]>) =>
  isStuck(status) && !unconfirmedSave;

interface TrySaveOptions {
  errorMessage?: string;
  /** Opens the step that shows the boxes. Omit this if the current step shows them. */
  goToBoxes?: () => void;
}

/** Saves pending edits. If that fails, shows an error and returns false. */
export async function trySaveBoxes(
  store: BoxAutosave,
  { errorMessage = "The boxes aren't saved yet: retry or discard first.", goToBoxes }: TrySaveOptions = {},
): Promise<boolean> {
  const { status } = await store.flush();
  const action = goToBoxes && { label: "Back to boxes", onClick: goToBoxes };
  if (status !== "saved") toast.error(errorMessage, { id: "boxes-not-saved", action });
  return status === "saved";
}

interface BoxSession {
  planId: string;
  isSameSession: () => boolean;
  store: BoxAutosave;
}

/**
 * Boxes that are still being saved after the user left their page. If the user returns, the page uses these boxes
 * again.
 */
const closedSessions = createStore<readonly BoxSession[]>([]);
const removeClosedSession = (session: BoxSession) =>
  closedSessions.set(closedSessions.get().filter((it) => it !== session));

/** Creates boxes that can still be saved after their page is closed. */
function createBoxSession(plan: ShipmentPlan, planCache: PlanCache): BoxSession {
  const workspaceId = getActiveWorkspaceId();
  async function save({ boxes, revision, key, isRepeat }: BoxSave): Promise<BoxSaveResult> {
    try {
      const savedPlan = await planCache.write(
        () => shipmentsApi.putBoxes(plan.id, boxes, revision, { key, workspaceId }),
        { canBeOutdated: isRepeat },
      );
      showRemovedProductsToast(boxes, savedPlan);
      toast.dismiss(getUnsavedBoxesToastId(plan.id));
      return { plan: savedPlan };
    } catch (error) {
      const result = toSaveFailure(error);
      if (result.failure !== "conflict") return result;
      const currentPlan = await planCache.fetchLatest().catch(() => undefined);
      if (currentPlan) showRemovedProductsToast(boxes, currentPlan);
      return { ...result, currentPlan };
    }
  }
  const store = new BoxAutosave(plan, save, { onMoved: (numbers) => showMovedBoxesToast(plan, numbers) });
  return { planId: plan.id, isSameSession: createSessionCheck(), store };
}

/**
 * Stores the boxes that the service may not have received, and restores them when the plan is opened again. Saves
 * pending edits when the user leaves the page.
 */
function useUnsentBoxes(session: BoxSession, plan: ShipmentPlan, status: BoxSaveStatus): void {
  const { store } = session;
  const { id, editable_boxes, locked_reason } = plan;
  const unsentEdits = useUnsentEdits("boxes");
  const navigate = useAppNavigate();
  const resumeUnsentBoxes = useEffectEvent(() => {
    const unsentBoxes = readUnsentBoxes(unsentEdits, id);
    if (!unsentBoxes) return;
    if (store.hasSameBoxes(unsentBoxes.boxes)) toast.dismiss(getUnsavedBoxesToastId(id));
    else if (editable_boxes) store.resume(unsentBoxes);
    else showUnsavedBoxesToast(id, locked_reason);
  });
  useEffect(() => {
    removeClosedSession(session);
    resumeUnsentBoxes();
    const unsubscribe = onBeforeLeave(() => {
      void store.flush();
      storeUnsentBoxes(unsentEdits, id, store);
    });
    return () => {
      unsubscribe();
      void saveAfterLeaving(session, unsentEdits, () => navigate(getPlanUrl(id)));
    };
  }, [session, store, unsentEdits, id, navigate]);

  const unconfirmedSave = useSyncExternalStore(store.subscribe, () => store.get().unconfirmedSave);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs on each save, not on each keystroke
  useEffect(
    () => storeUnsentBoxes(unsentEdits, id, store),
    [store, unsentEdits, id, status, unconfirmedSave],
  );
}

/** Loads and saves the boxes of the open plan. An edit only rerenders components that subscribe to the store. */
export function useBoxAutosave(plan: ShipmentPlan) {
  const planCache = usePlanCache(plan.id);
  const [session] = useState(
    () =>
      closedSessions.get().find(({ planId, isSameSession }) => planId === plan.id && isSameSession()) ??
      createBoxSession(plan, planCache),
  );
  const { store } = session;
  const status = useSyncExternalStore(store.subscribe, () => store.get().status);

  // Ignore changes from the service while there are unsaved edits, and show them once everything is saved.
  const isSaved = status === "saved";
  useEffect(() => {
    if (!isSaved) return;
    const { boxes } = store.get();
    store.serverPlan(plan);
    showRemovedProductsToast(store.get().boxes === boxes ? [] : boxes, plan);
  }, [store, plan, isSaved]);

  useUnsentBoxes(session, plan, status);

  useEffect(() => {
    const timer = setInterval(() => store.get().unconfirmedSave && store.retry(), RETRY_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [store]);

  useWindowGuard(!isSaved);
  useUnsavedChanges(!isSaved, "Box packing");
  const releaseGuard = useLeaveGuard(needsUserAction(store.get()), "this shipment's boxes");

  return {
    store,
    /** Call this after deleting the plan, so that the page neither saves its boxes nor asks the user about them. */
    abandon() {
      store.discard(plan);
      releaseGuard();
    },
  };
}

async function saveAfterLeaving(
  session: BoxSession,
  unsentEdits: UnsentEdits | null,
  reopenPlan: () => void,
): Promise<void> {
  const { store, planId, isSameSession } = session;
  // The user has already chosen to discard these boxes, unless the session ended unexpectedly.
  if (needsUserAction(store.get()) && !wasSessionCutOff()) return unsentEdits?.set(planId, null);
  const pendingSave = store.flush();
  storeUnsentBoxes(unsentEdits, planId, store);
  closedSessions.set([...closedSessions.get(), session]);
  const { status, error } = await pendingSave;
  // If the user has returned to the page, the page saves these boxes and reports errors.
  if (!closedSessions.get().includes(session)) return;
  removeClosedSession(session);
  storeUnsentBoxes(unsentEdits, planId, store);
  // In another workspace, the message couldn't open the plan. It appears when the user returns to this one.
  if (isStuck(status) && isSameSession()) showUnsavedBoxesToast(planId, error, reopenPlan);
}
