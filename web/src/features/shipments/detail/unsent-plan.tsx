import { useLeftBoxes } from "../boxes/use-box-autosave.ts";
import { useItemEdits } from "../products/use-item-edits.ts";

/** Draws nothing. What was typed on the plan's page goes out as it would there. */
export function UnsentPlan({ id }: { id: string }) {
  useItemEdits(id);
  useLeftBoxes(id);
  return null;
}
