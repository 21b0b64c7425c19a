/*
 * Guards a change of layout. A request for another layout goes through at once if there is neither
 * unsaved work nor a running mutation. Otherwise it is kept as pending state, which opens the
 * dialog. Confirming clears that state and switches, while closing the dialog only clears it. The
 * caller has to render the returned dialog, or a request that needs an answer has no visible
 * effect.
 */
import { useIsMutating, useQueryClient } from "@tanstack/react-query";
import { type ReactNode, useState } from "react";
import { listUnsavedWork } from "#core/session/leaving.ts";
import { Button } from "#ui/controls/button.tsx";
import { LAYOUTS, type LayoutName } from "#ui/layout/layouts.ts";
import { chooseLayout, useLayout } from "#ui/layout/store.ts";
import { listUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { Dialog } from "#ui/overlay/dialog.tsx";
import { Question } from "#ui/overlay/question.tsx";
import { focusPage } from "./keyboard/focus-page.ts";

interface PendingSwitch {
  layout: LayoutName;
  /**
   * Read once, when the user asks to switch, so the list doesn't change while the dialog is open.
   * Empty if only a running mutation led to the question.
   */
  unsavedNames: string[];
}

interface LayoutSwitchGuard {
  layout: LayoutName;
  /** Switches immediately if nothing would be lost. Otherwise, asks the user first. */
  request(layout: LayoutName): void;
  /** The confirmation dialog, which the caller renders. */
  dialog: ReactNode;
}

/** Switches the layout. This replaces the focused element, so the focus moves to the page. */
function switchLayout(layout: LayoutName): void {
  chooseLayout(layout);
  // Wait a frame, so that the new layout's page can be in place before it gets the focus.
  requestAnimationFrame(focusPage);
}

/** Use this for every layout switch. A switch recreates all pages and forms, so unsaved changes would be lost. */
export function useLayoutSwitchGuard(): LayoutSwitchGuard {
  const { layout } = useLayout();
  const queryClient = useQueryClient();
  // Stays current while the dialog is open, so the confirm button unlocks as soon as the last
  // mutation ends.
  const isSending = useIsMutating() > 0;
  const [pending, setPending] = useState<PendingSwitch | null>(null);

  function request(next: LayoutName) {
    if (next === layout) return;
    // Some pages only report their changes to `listUnsavedWork`, so check that too.
    const unsavedChanges = listUnsavedChanges();
    // The second list is a fallback and isn't merged in. With "Alert rule" in the first and "your
    // alert" in the second, the dialog names just "Alert rule".
    const unsavedNames = unsavedChanges.length > 0 ? unsavedChanges : listUnsavedWork();
    // Ask the client directly, so that a mutation started since the last render counts too.
    if (unsavedNames.length === 0 && queryClient.isMutating() === 0) switchLayout(next);
    else setPending({ layout: next, unsavedNames });
  }

  const close = () => setPending(null);
  return {
    layout,
    request,
    dialog: (
      <Dialog open={pending !== null} onOpenChange={(open) => open || close()}>
        {pending && (
          <SwitchQuestion
            {...pending}
            isSending={isSending}
            onConfirm={() => {
              close();
              switchLayout(pending.layout);
            }}
          />
        )}
      </Dialog>
    ),
  };
}

interface SwitchQuestionProps extends PendingSwitch {
  isSending: boolean;
  onConfirm: () => void;
}

function SwitchQuestion({ layout, unsavedNames, isSending, onConfirm }: SwitchQuestionProps) {
  // A layout has to be listed in `LAYOUTS` to be offered here. If it isn't, reading its label
  // throws.
  const { label } = LAYOUTS.find((option) => option.layout === layout)!;
  const hasUnsavedWork = unsavedNames.length > 0;
  return (
    <Question
      data-testid="layout-switch-guard"
      title={`Switch to ${label}?`}
      description={
        <div className="grid gap-2">
          <p>
            Switching keeps this page, your data and anything running on the server, but it redraws the
            screen.
          </p>
          {hasUnsavedWork && (
            <p>
              Switching discards your unsaved changes in{" "}
              <strong className="font-medium text-ink">{unsavedNames.join(", ")}</strong>. Save them first, or
              switch anyway.
            </p>
          )}
          {isSending && <p>Zanquill is still sending an action. You can switch once it finishes.</p>}
        </div>
      }
      cancelLabel="Keep working"
      action={
        <Button variant="primary" disabled={isSending} onClick={onConfirm}>
          {hasUnsavedWork ? "Discard and switch" : `Switch to ${label}`}
        </Button>
      }
    />
  );
}
