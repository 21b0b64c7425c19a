/*
 * Shows live examples of a menu, a tooltip and three kinds of dialog, grouped into two `Specimen`
 * rows. The menu, the tooltip, the form dialog and the confirm dialog get a trigger and no open
 * state from here, while the discard dialog is controlled by its caller. Nothing is saved or
 * deleted: the handlers only change local state or wait. The default export is what the glob in
 * `sections.ts` collects, so the file needs no registration beyond its name.
 */
import { Copy, Pencil, Trash2 } from "lucide-react";
import { useState } from "react";
import { Button } from "../controls/button.tsx";
import { Input } from "../controls/input.tsx";
import { FormField } from "../form/form-field.tsx";
import { ConfirmDialog } from "../overlay/confirm-dialog.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from "../overlay/dialog.tsx";
import { DiscardDialog } from "../overlay/discard-dialog.tsx";
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from "../overlay/dropdown-menu.tsx";
import { Tooltip, TooltipContent, TooltipTrigger } from "../overlay/tooltip.tsx";
import { Specimen } from "./specimen.tsx";

/**
 * Stands in for a slow request in the confirm dialog. The promise resolves after 1,000 ms and
 * never rejects, so the example shows a confirmation that takes time and then succeeds.
 */
const waitOneSecond = () => new Promise((resolve) => setTimeout(resolve, 1000));

/**
 * The checkbox item and the radio group get fixed values and no change handlers, so nothing here
 * updates them when another item is picked. Icons are hidden from assistive technology because the
 * text beside them already names the item.
 */
const Menu = () => (
  <DropdownMenu>
    <DropdownMenuTrigger asChild>
      <Button>Actions</Button>
    </DropdownMenuTrigger>
    <DropdownMenuContent>
      <DropdownMenuLabel>SKU 4471-BL</DropdownMenuLabel>
      <DropdownMenuItem>
        <Pencil aria-hidden="true" /> Edit
      </DropdownMenuItem>
      <DropdownMenuItem>
        <Copy aria-hidden="true" /> Copy ASIN
      </DropdownMenuItem>
      <DropdownMenuItem disabled>Not allowed here</DropdownMenuItem>
      <DropdownMenuSeparator />
      <DropdownMenuCheckboxItem checked>Show archived</DropdownMenuCheckboxItem>
      <DropdownMenuSub>
        <DropdownMenuSubTrigger>Sort by</DropdownMenuSubTrigger>
        <DropdownMenuSubContent>
          <DropdownMenuRadioGroup value="profit">
            <DropdownMenuRadioItem value="profit">Profit</DropdownMenuRadioItem>
            <DropdownMenuRadioItem value="rank">Sales rank</DropdownMenuRadioItem>
          </DropdownMenuRadioGroup>
        </DropdownMenuSubContent>
      </DropdownMenuSub>
      <DropdownMenuSeparator />
      <DropdownMenuItem variant="destructive">
        <Trash2 aria-hidden="true" /> Delete
      </DropdownMenuItem>
    </DropdownMenuContent>
  </DropdownMenu>
);

/**
 * The `htmlFor` of the field and the `id` of the input must stay equal, or the label no longer
 * belongs to the input. The input gets `defaultValue`, so it keeps the typed text itself and this
 * component needs no state.
 */
const FormDialog = () => (
  <Dialog>
    <DialogTrigger asChild>
      <Button>Save view</Button>
    </DialogTrigger>
    <DialogContent size="md">
      <DialogHeader>
        <DialogTitle>Save this view</DialogTitle>
        <DialogDescription>Saves its filters and columns under a name.</DialogDescription>
      </DialogHeader>
      <FormField label="Name" htmlFor="view-name">
        <Input id="view-name" defaultValue="Profitable, in stock" />
      </FormField>
      <DialogFooter showCloseButton>
        <Button variant="primary">Save view</Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
);

function DiscardExample() {
  const [isOpen, setOpen] = useState(false);
  // Confirming and cancelling share this handler. The dialog's `open` follows `isOpen`, so both
  // answers have to reset it.
  const close = () => setOpen(false);
  return (
    <>
      <Button onClick={() => setOpen(true)}>Close editor</Button>
      <DiscardDialog
        open={isOpen}
        title="Discard this rule?"
        description="Your changes to this rule aren't saved."
        confirmLabel="Discard"
        onConfirm={close}
        onCancel={close}
      />
    </>
  );
}

const Demo = () => (
  <>
    <Specimen name="Menu and tooltip">
      <Menu />
      <Tooltip>
        <TooltipTrigger asChild>
          <Button variant="ghost">Point at me</Button>
        </TooltipTrigger>
        <TooltipContent>Last checked 4 minutes ago</TooltipContent>
      </Tooltip>
    </Specimen>
    <Specimen name="Dialogs">
      <FormDialog />
      <ConfirmDialog
        trigger={<Button variant="danger">Delete list</Button>}
        title="Delete “Spring restock”?"
        description="This deletes the list and its 48 products for everyone in the workspace."
        confirmText="DELETE"
        onConfirm={waitOneSecond}
      />
      <DiscardExample />
    </Specimen>
  </>
);

/**
 * `sections.ts` sorts by `order` first and by title only on a tie, so 30 puts this section before
 * "States" at 60.
 */
export default { title: "Menus and dialogs", order: 30, Demo };
