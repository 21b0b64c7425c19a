import { useEffect, useEffectEvent, useState } from "react";
import { initialStep, parseStep, type ShipmentStep } from "../plan-stages.ts";
import { readUrlQuery, writeUrlQuery } from "./url-query.ts";

const stepInAddress = () => parseStep(readUrlQuery("step"));

/** Keeps the current step in the URL and the browser history. `mayClose` can prevent a step change. */
export function useShipmentStep(stage: string, mayClose: () => Promise<boolean>) {
  const [first] = useState(() => stepInAddress() ?? initialStep(stage));
  const [step, setStep] = useState(first);

  const follow = useEffectEvent(async () => {
    const named = stepInAddress();
    if (!named || named === step) return;
    if (await mayClose()) setStep(named);
    else writeUrlQuery({ step }, { push: true });
  });
  useEffect(() => {
    const { pathname } = location;
    const onHistory = () => void (location.pathname === pathname && follow());
    writeUrlQuery({ step: first });
    window.addEventListener("popstate", onHistory);
    return () => window.removeEventListener("popstate", onHistory);
  }, [first]);

  async function show(next: ShipmentStep) {
    if (!(await mayClose())) return;
    setStep(next);
    writeUrlQuery({ step: next }, { push: true });
  }
  return [step, show] as const;
}
