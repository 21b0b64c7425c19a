import { useRef, useState } from "react";
import { affectedBy } from "#core/api/affected-by.ts";
import { shipmentsApi } from "#core/api/operations/shipments.ts";
import type { AmazonStep, AmazonStepOutcome, AmazonStepResponse } from "#core/api/records/shipments.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { showErrorToast, showOutcomeToast } from "#ui/status/failure-toasts.ts";
import { shipmentErrorMessage } from "./shipment-error.ts";
import { usePlanCache } from "./use-plan-cache.ts";

export interface AmazonStepRunner {
  /** Resolves when the step has ended, even if it failed. Calls are ignored while another step is running. */
  run(step: AmazonStep, body?: object): Promise<void>;
  pendingStep: AmazonStep | null;
  /** The outcome of the last step, unless its request failed. */
  outcome: AmazonStepOutcome | undefined;
}

function showStepOutcome(toastId: string, { status, message, problems = [] }: AmazonStepOutcome): void {
  if (status === "done") showOutcomeToast(toastId, "success", message);
  else if (status === "unknown")
    showOutcomeToast(toastId, "warning", message, "Zanquill sends nothing again until it knows the outcome.");
  else if (status === "in_progress")
    showOutcomeToast(toastId, "info", message, "Use Refresh status in a moment.");
  else {
    const description = problems
      .map((problem) => problem.message)
      .filter(Boolean)
      .join(" · ");
    showOutcomeToast(toastId, "error", message, description || undefined);
  }
}

/** Sends a plan's steps to Amazon, one at a time. `canStart` can stop a step before it is sent. */
export function useAmazonStep(
  planId: string,
  canStart?: (step: AmazonStep) => boolean | Promise<boolean>,
): AmazonStepRunner {
  const planCache = usePlanCache(planId);
  const isBusy = useRef(false);
  const [pendingStep, setPendingStep] = useState<AmazonStep | null>(null);
  const write = useWrite<{ step: AmazonStep; body?: object }, AmazonStepResponse>({
    send: ({ step, body }) => planCache.write(() => shipmentsApi.amazon(planId, step, body)),
    // Refetch the stock data, because it includes inbound and received units.
    invalidates: affectedBy.stock,
    errorMessage: false,
    onSuccess: ({ outcome }, { step }) => showStepOutcome(`${planId}:${step}`, outcome),
    onError(error) {
      const message = shipmentErrorMessage(error, "Amazon didn't accept this");
      showErrorToast(error, message, { id: `amazon-step:${planId}:${message}` });
    },
  });

  async function run(step: AmazonStep, body?: object) {
    if (isBusy.current) return;
    isBusy.current = true;
    setPendingStep(step);
    if (!canStart || (await canStart(step))) await write.runAsync({ step, body }).catch(() => {});
    isBusy.current = false;
    setPendingStep(null);
  }

  return { run, pendingStep, outcome: write.data?.outcome };
}
