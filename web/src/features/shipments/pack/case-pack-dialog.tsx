import { formatInteger } from "#shared/format.ts";
import { StepConfirmDialog } from "../parts/step-confirm-dialog.tsx";
import type { CasePack } from "./use-case-pack.ts";

const boxWord = (count: number) => (count === 1 ? "box" : "boxes");

export function CasePackDialog({ casePack: { preview, isBusy, apply, close } }: { casePack: CasePack }) {
  if (!preview) return null;
  const { added, cased_skus, removed_boxes: removed, removed_units, uncased_skus } = preview;
  return (
    <StepConfirmDialog
      title="Replace the boxes with case-pack boxes?"
      danger={removed.length > 0}
      confirmLabel={removed.length > 0 ? `Replace ${formatInteger(removed.length)} boxes` : "Make the boxes"}
      pending={isBusy}
      onConfirm={apply}
      onClose={close}
    >
      <p>
        {formatInteger(added)} new {boxWord(added)}: one per case of {cased_skus.join(", ")}, with your
        default box size and weight.
      </p>
      {removed.length > 0 && (
        <p>
          This removes {boxWord(removed.length)} {removed.join(", ")} ({formatInteger(removed_units)} units
          packed by hand). You can undo it right after.
        </p>
      )}
      {uncased_skus.length > 0 && (
        <p>Without a case pack, left for you to pack: {uncased_skus.join(", ")}.</p>
      )}
    </StepConfirmDialog>
  );
}
