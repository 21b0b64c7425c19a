import { useRef, useState } from "react";
import { after } from "#core/api/after.ts";
import { shipmentsApi } from "#core/api/operations/shipments.ts";
import type { AmazonStep, AmazonStepAnswer, AmazonStepOutcome } from "#core/api/records/shipments.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { tellFailure, tellOutcome } from "#ui/status/failure-toasts.ts";
import { shipmentErrorMessage } from "./shipment-error.ts";
import { usePlanEntry } from "./use-plan-entry.ts";

export interface AmazonStepRunner {
  /** Resolves when the step has ended, even if it failed. Calls are ignored while another step is running. */
  run(step: AmazonStep, body?: object): Promise<void>;
  pending: AmazonStep | null;
  /** The outcome of the last step, unless its request failed. */
  outcome: AmazonStepOutcome | undefined;
}

function showStepOutcome(topic: string, { status, message, problems = [] }: AmazonStepOutcome): void {
  if (status === "done") tellOutcome(topic, "success", message);
  else if (status === "unknown")
    tellOutcome(topic, "warning", message, "Zanquill sends nothing again until it knows the outcome.");
  else if (status === "in_progress") tellOutcome(topic, "info", message, "Use Refresh status in a moment.");
  else {
    const description = problems.flatMap((problem) => problem.message || []).join(" · ");
    tellOutcome(topic, "error", message, description || undefined);
  }
}

/** Sends a plan's steps to Amazon, one at a time. `mayStart` can stop a step before it is sent. */
export function useAmazonStep(
  planId: string,
  mayStart?: (step: AmazonStep) => boolean | Promise<boolean>,
): AmazonStepRunner {
  const entry = usePlanEntry(planId);
  const isBusy = useRef(false);
  const [pending, setPending] = useState<AmazonStep | null>(null);
  const write = useWrite<{ step: AmazonStep; body?: object }, AmazonStepAnswer>({
    send: ({ step, body }) => entry.write(() => shipmentsApi.amazon(planId, step, body)),
    // Refetch the stock data, because it includes inbound and received units.
    refreshes: after.stock,
    fails: false,
    onSuccess: ({ outcome }, { step }) => showStepOutcome(`${planId}:${step}`, outcome),
    onError(error) {
      const sentence = shipmentErrorMessage(error, "Amazon didn't accept this");
      tellFailure(error, sentence, { id: `amazon-step:${planId}:${sentence}` });
    },
  });

  async function run(step: AmazonStep, body?: object) {
    if (isBusy.current) return;
    isBusy.current = true;
    setPending(step);
    if (!mayStart || (await mayStart(step))) await write.runAsync({ step, body }).catch(() => {});
    isBusy.current = false;
    setPending(null);
  }

  return { run, pending, outcome: write.answer?.outcome };
}
