/*
 * Two paths change the step, and both ask `confirmClose` first. `changeStep` sets the state and
 * then pushes a history entry, while Back and Forward change the URL first and the state follows.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { initialStep, parseStep, type ShipmentStep } from "../plan-stages.ts";
import { readUrlQuery, writeUrlQuery } from "./url-query.ts";

const getStepFromUrl = () => parseStep(readUrlQuery("step"));

/** Keeps the current step in the URL and the browser history. `confirmClose` can prevent a step change. */
export function useShipmentStep(stage: string, confirmClose: () => Promise<boolean>) {
  const [firstStep] = useState(() => getStepFromUrl() ?? initialStep(stage));
  const [step, setStep] = useState(firstStep);

  const applyUrlStep = useEffectEvent(async () => {
    const urlStep = getStepFromUrl();
    if (!urlStep || urlStep === step) return;
    // The browser has already moved when popstate fires, so a refusal pushes the current step to
    // make the URL match the page again.
    if (await confirmClose()) setStep(urlStep);
    else writeUrlQuery({ step }, { push: true });
  });
  useEffect(() => {
    const { pathname } = location;
    const handlePopState = () => {
      // Navigation to another path isn't a step change.
      if (location.pathname === pathname) void applyUrlStep();
    };
    writeUrlQuery({ step: firstStep });
    window.addEventListener("popstate", handlePopState);
    return () => window.removeEventListener("popstate", handlePopState);
  }, [firstStep]);

  async function changeStep(next: ShipmentStep) {
    if (!(await confirmClose())) return;
    setStep(next);
    writeUrlQuery({ step: next }, { push: true });
  }
  return [step, changeStep] as const;
}
