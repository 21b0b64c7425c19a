import { checkAllSaved } from "#ui/form/all-saved.ts";
import type { BoxAutosave } from "../boxes/box-autosave.ts";
import { trySaveBoxes } from "../boxes/use-box-autosave.ts";
import { UNSAVED_ADDRESS_NAME } from "../detail/ship-from-panel.tsx";
import { useAmazonStep } from "../parts/use-amazon-step.ts";

/**
 * Sends the steps of the "Confirm" panels. Use it in the page, which stays open while the user goes back to correct
 * something. The next attempt then closes the earlier error.
 */
export const useConfirmRunner = (planId: string, store: BoxAutosave, onBack: () => void) =>
  useAmazonStep(planId, (step) => {
    // The steps "create" and "packing" send the saved plan to Amazon, so all edits must be saved first.
    if (step !== "create" && step !== "packing") return true;
    if (step === "create" && !checkAllSaved([UNSAVED_ADDRESS_NAME])) return false;
    return trySaveBoxes(store, { goToBoxes: onBack });
  });
