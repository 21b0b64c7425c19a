/*
 * Asks for confirmation before case-pack boxes replace the current ones. The numbers, names and
 * warnings come from the preview, and the casePack object also supplies the apply and close
 * handlers.
 */
import { formatInteger } from "#shared/format.ts";
import { StepConfirmDialog } from "../parts/step-confirm-dialog.tsx";
import type { CasePack } from "./use-case-pack.ts";

const pluralizeBox = (count: number) => (count === 1 ? "box" : "boxes");

export function CasePackDialog({ casePack: { preview, isBusy, apply, close } }: { casePack: CasePack }) {
  // The preview doubles as the open state: without one there is no dialog.
  if (!preview) return null;
  // removed_boxes lists box numbers, so its length gives the count on the button. If it is empty,
  // the dialog drops both the danger style and the warning about removal.
  const { added, cased_skus, removed_boxes: removedBoxes, removed_units, uncased_skus } = preview;
  return (
    <StepConfirmDialog
      title="Replace the boxes with case-pack boxes?"
      danger={removedBoxes.length > 0}
      confirmLabel={
        removedBoxes.length > 0 ? `Replace ${formatInteger(removedBoxes.length)} boxes` : "Make the boxes"
      }
      pending={isBusy}
      onConfirm={apply}
      onClose={close}
    >
      <p>
        {formatInteger(added)} new {pluralizeBox(added)}: one per case of {cased_skus.join(", ")}, with your
        default box size and weight.
      </p>
      {removedBoxes.length > 0 && (
        <p>
          This removes {pluralizeBox(removedBoxes.length)} {removedBoxes.join(", ")} (
          {formatInteger(removed_units)} units packed by hand). You can undo it right after.
        </p>
      )}
      {uncased_skus.length > 0 && (
        <p>Without a case pack, left for you to pack: {uncased_skus.join(", ")}.</p>
      )}
    </StepConfirmDialog>
  );
}
