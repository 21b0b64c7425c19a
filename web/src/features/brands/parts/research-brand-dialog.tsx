/*
 * Starts a brand research run from a dialog and shows its outcome in the same place.
 * ResearchBrandDialog owns the write and hands it to ResearchForm, which keeps just the typed name
 * and a flag for whether a run belongs to this opening. Because the write lives outside the form,
 * its callbacks don't depend on the form still being shown. The form displays data or an error
 * once such a run has settled.
 */
import { Search } from "lucide-react";
import { type FormEvent, useId, useState } from "react";
import { affectedBy, endpoints } from "#core/api/endpoints.ts";
import type { BrandResearchResult } from "#core/api/records/brands.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { useIsMounted } from "#ui/hooks/use-is-mounted.ts";
import { useWrite, type Write } from "#ui/hooks/use-write.ts";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "#ui/overlay/dialog.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";

interface ResearchBrandDialogProps {
  /** The initial value of the name field, or null while the dialog is closed. */
  initial: string | null;
  onClose: () => void;
  /**
   * Called when the research finishes, even if the dialog is closed by then. Not called if the user has left the view.
   */
  onDone?: (brand: string) => void;
}

export function ResearchBrandDialog({ initial, onClose, onDone }: ResearchBrandDialogProps) {
  // Tells whether this component is still on the page, not whether the dialog is open: with a null
  // initial value it is closed but mounted.
  const isMounted = useIsMounted();
  const research = useWrite({
    // The number of runs is limited. The key prevents a second run if the user leaves the page and returns.
    key: ["brands", "research", "amazon"],
    send: endpoints.researchBrand,
    invalidates: affectedBy.analysis,
    // Gives a text only after the user has left the view, where the form can't show the result.
    // The name comes from the response, not from the input.
    successMessage: ({ brand }) => (isMounted() ? undefined : `Researched ${brand}`),
    onSuccess: ({ brand }) => isMounted() && onDone?.(brand),
  });
  return (
    <Dialog open={initial !== null} onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Research a brand</DialogTitle>
          <DialogDescription>
            Zanquill searches Amazon's catalog for the brand (up to 60 listings) and checks their current
            offers with your seller account. Results are stored for this workspace only. Limited runs per day.
          </DialogDescription>
        </DialogHeader>
        <ResearchForm initialName={initial ?? ""} research={research} />
      </DialogContent>
    </Dialog>
  );
}

function ResearchForm({
  initialName,
  research,
}: {
  initialName: string;
  research: Write<string, BrandResearchResult>;
}) {
  const id = useId();
  // Only the first render reads initialName, so a later change of the prop doesn't overwrite what
  // the user typed.
  const [name, setName] = useState(initialName);
  // Hides the result of a run that finished before the dialog was opened.
  const [hasRun, setHasRun] = useState(research.pending);
  // While a run is pending, the previous data and error are both withheld, so a retry doesn't
  // appear under an old message.
  const { data, error } = hasRun && !research.pending ? research : { data: undefined, error: null };
  // Outer spaces don't count: " a " trims to one character and can't be sent.
  const canRun = name.trim().length >= 2 && !research.pending;

  function submit(event: FormEvent): void {
    // Without this, the browser would submit the form itself and reload the page.
    event.preventDefault();
    if (!canRun) return;
    // Once pending ends, this flag lets the result of the run through.
    setHasRun(true);
    research.run(name.trim());
  }

  return (
    <form className="grid gap-4" onSubmit={submit}>
      <FormField label="Brand name" htmlFor={id}>
        <Input
          id={id}
          placeholder="e.g. Dremel"
          maxLength={100}
          autoComplete="off"
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
      </FormField>
      {Boolean(error) && (
        <p role="alert" className="text-copy text-negative">
          {getServiceMessage(error, "Brand research failed. Try again later.")}
        </p>
      )}
      {data && (
        <Callout role="status">
          <p className="text-ink">
            {data.brand_matches} listings matched “{data.brand}” ({data.catalog_items} catalog results),
            offers checked for {data.offers_checked}.
          </p>
          <BulletList items={data.notes} className="mt-1 text-ink-2" />
        </Callout>
      )}
      <DialogFooter>
        <DialogClose asChild>
          <Button type="button">{data ? "Close" : "Cancel"}</Button>
        </DialogClose>
        <Button type="submit" variant="amazon" loading={research.pending} disabled={!canRun}>
          <Search aria-hidden="true" />
          Research
        </Button>
      </DialogFooter>
    </form>
  );
}
