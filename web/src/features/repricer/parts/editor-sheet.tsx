import { type ReactNode, useState } from "react";
import { Button } from "#ui/controls/button.tsx";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import {
  Sheet,
  SheetContent,
  SheetDescription,
  SheetFooter,
  SheetHeader,
  SheetTitle,
} from "#ui/overlay/sheet.tsx";
import { ReadOnly } from "./controls.tsx";
import { RepricerErrorAlert } from "./notices.tsx";
import { useRepricerRole } from "./requests.ts";

interface EditorSheetProps {
  thing: "strategy" | "workflow";
  /** The saved name. Undefined for a new strategy or workflow. */
  name: string | undefined;
  description: ReactNode;
  head?: ReactNode;
  changed: boolean;
  /** Messages about what must be fixed before saving. */
  problems: ReactNode;
  canSave: boolean;
  save: { pending: boolean; error: unknown };
  onSave: () => void;
  onDone: () => void;
  children: ReactNode;
}

/** The sheet for editing a strategy or a workflow. It asks before discarding changes. */
export function EditorSheet({
  thing,
  name,
  description,
  head,
  changed,
  problems,
  canSave,
  save,
  onSave,
  onDone,
  children,
}: EditorSheetProps) {
  const { canWrite } = useRepricerRole();
  const [isAsking, setAsking] = useState(false);
  const isUnsaved = changed && canWrite;
  const close = () => (isUnsaved ? setAsking(true) : onDone());
  useLeaveGuard(isUnsaved, `your ${thing}`);

  return (
    <Sheet open onOpenChange={close}>
      <SheetContent size="md" className="overflow-hidden">
        <SheetHeader>
          <SheetTitle className="truncate">
            {name === undefined ? `New ${thing}` : `Edit “${name}”`}
          </SheetTitle>
          <SheetDescription>{description}</SheetDescription>
          {head}
        </SheetHeader>
        <div className="min-h-0 flex-1 overflow-y-auto px-5 aura:px-6">
          {/* Disable the fields while saving. The sheet closes after the save, so anything typed in the meantime would
              be lost. */}
          <ReadOnly value={!canWrite || save.pending}>{children}</ReadOnly>
        </div>
        <SheetFooter className="*:data-[slot=alert]:max-h-32 *:data-[slot=alert]:overflow-y-auto">
          {problems}
          <RepricerErrorAlert error={save.error} />
          {isAsking ? (
            <div role="alertdialog" aria-label="Discard changes?" className="flex w-full items-center gap-2">
              <p className="mr-auto font-medium">Discard your unsaved changes?</p>
              <Button autoFocus onClick={() => setAsking(false)}>
                Keep editing
              </Button>
              <Button variant="danger" onClick={onDone}>
                Discard
              </Button>
            </div>
          ) : (
            <>
              <Button onClick={close}>{canWrite ? "Cancel" : "Close"}</Button>
              {canWrite && (
                <Button
                  variant="primary"
                  loading={save.pending}
                  disabled={!canSave || save.pending}
                  onClick={onSave}
                >
                  {name === undefined ? "Create" : "Save"} {thing}
                </Button>
              )}
            </>
          )}
        </SheetFooter>
      </SheetContent>
    </Sheet>
  );
}
