/*
 * Takes a list of sellers through input, review and result in one side sheet. No step is stored
 * here: an outcome shows the result, otherwise a review shows the table, otherwise the input
 * fields appear. The body and the footer each make this choice, in the same order, so a change to
 * one needs the same change in the other. All import data and actions come from useSellerImport;
 * this component holds only whether the sheet is open.
 */
import { ListChecks, ListPlus } from "lucide-react";
import { useState } from "react";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { FileDrop } from "#ui/controls/file-drop.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import {
  Sheet,
  SheetBody,
  SheetContent,
  SheetDescription,
  SheetFooter,
  SheetHeader,
  SheetTitle,
  SheetTrigger,
} from "#ui/overlay/sheet.tsx";
import { ResultStep } from "./result-step.tsx";
import { ReviewStep } from "./review-step.tsx";
import { type SellerImport, useSellerImport } from "./use-seller-import.ts";

/**
 * Disabling affects only the button that opens the sheet, not a sheet that is already open.
 */
export function BulkImportSheet({ disabled }: { disabled?: boolean }) {
  const [isOpen, setOpen] = useState(false);
  // Called outside the sheet's content, so the import state doesn't depend on that content staying
  // mounted. The hook is told whether the sheet is open and can open it through the callback.
  const sellerImport = useSellerImport(isOpen, () => setOpen(true));
  const { review, outcome, inputs } = sellerImport;
  // Sets the state directly and so bypasses the reset in handleOpenChange. "Done" and the seller
  // links in the result use it, which is why the result is still there when the sheet is opened
  // again.
  const close = () => setOpen(false);

  // Runs when the sheet itself asks to open or close, for example on Escape. Closing this way
  // discards the list, the review and any result.
  function handleOpenChange(open: boolean) {
    setOpen(open);
    if (!open) sellerImport.reset();
  }

  return (
    <Sheet open={isOpen} onOpenChange={handleOpenChange}>
      <SheetTrigger asChild>
        <Button variant="ghost" disabled={disabled}>
          <ListPlus aria-hidden="true" />
          Add sellers in bulk
        </Button>
      </SheetTrigger>
      <SheetContent size="lg">
        <SheetHeader>
          <SheetTitle>Add sellers in bulk</SheetTitle>
          <SheetDescription className="[&_code]:text-ink [&_code]:text-label">
            Paste seller IDs or Amazon storefront/seller profile links, or upload a CSV or XLSX file with the
            columns <code>seller</code>, <code>name</code>, <code>tags</code>, <code>notes</code> (header
            optional). Zanquill saves nothing until you import and doesn't look up the list on Amazon.
          </SheetDescription>
        </SheetHeader>
        <SheetBody className="isolate">
          {outcome ? (
            <ResultStep outcome={outcome} onLeave={close} />
          ) : review ? (
            <ReviewStep sellerImport={sellerImport} review={review} />
          ) : (
            <InputStep {...sellerImport} />
          )}
        </SheetBody>
        {/* The Import button replaces "Review list". The key keeps it from inheriting the focus. Otherwise, pressing
            Enter twice would import the list. */}
        <SheetFooter>
          {outcome && <Button onClick={sellerImport.reset}>Add more</Button>}
          {outcome ? (
            <Button variant="primary" onClick={close}>
              Done
            </Button>
          ) : review ? (
            <Button
              key="import"
              variant="primary"
              loading={sellerImport.isImporting}
              disabled={sellerImport.importCount === 0 || sellerImport.isImporting}
              onClick={sellerImport.importRows}
            >
              Import {formatCount(sellerImport.importCount, "seller")}
            </Button>
          ) : (
            <Button
              variant="primary"
              loading={sellerImport.isReading}
              disabled={sellerImport.isReading || !(inputs.text.trim() || inputs.file)}
              onClick={sellerImport.readList}
            >
              <ListChecks aria-hidden="true" />
              Review list
            </Button>
          )}
        </SheetFooter>
      </SheetContent>
    </Sheet>
  );
}

/**
 * The fields hold no state of their own: text and file live in the inputs, so both are back after
 * "Back" in the review. Each change passes only the field it concerns. Blank text without a file
 * keeps "Review list" disabled.
 */
const InputStep = ({ inputs, changeInputs }: SellerImport) => (
  <>
    <FormField
      label="Paste sellers"
      htmlFor="bulk-text"
      hint="One per line, or separated by spaces or commas. Add a name after a comma or tab."
    >
      <Textarea
        id="bulk-text"
        spellCheck={false}
        className="h-52 font-mono"
        placeholder={"A1B2C3D4E5F6G7\nhttps://www.amazon.com/sp?seller=A2EXAMPLE12345, Their name"}
        value={inputs.text}
        onChange={(event) => changeInputs({ text: event.target.value })}
      />
    </FormField>
    <FormField label="Or upload a file">
      <FileDrop
        accept=".csv,.tsv,.txt,.xlsx"
        label="Drop a CSV or XLSX here, or browse"
        hint="Columns: seller, name, tags, notes"
        initialFile={inputs.file}
        onFile={(file) => changeInputs({ file })}
      />
    </FormField>
  </>
);
