/*
 * Adds one product to a watchlist, with an optional target cost and note, and can create the list
 * on the way. The product's source determines the plane, which is used for loading the lists,
 * creating one and adding the item. The chosen list affects the form's own defaults, so its id is
 * copied from the form into state and read before the form is set up. Submitting creates a list if
 * needed, then adds the item, and closes the dialog if that succeeds.
 */
import { useQuery } from "@tanstack/react-query";
import { useEffect, useState } from "react";
import { useWatch } from "react-hook-form";
import { z } from "zod";
import { isApiError, requireSameSession } from "#core/api/api-error.ts";
import { affectedBy, endpoints, planeOf } from "#core/api/endpoints.ts";
import { watchlistsQuery } from "#core/api/queries.ts";
import type { WatchItem } from "#core/api/records/sourcing.ts";
import { createSessionCheck } from "#core/session/session-store.ts";
import { getCostError, parseCostInput } from "#features/profit/product-helpers.ts";
import { formatCurrency } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { SelectField } from "#ui/form/choice-fields.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { NumberField, TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "#ui/overlay/dialog.tsx";
import { messageUnlessForbidden } from "#ui/status/failure-toasts.ts";
import { TARGET_BUY_COST_LABEL } from "../item-facts.ts";

/**
 * Shares the `list` field with the ids of real lists, so it must never equal one of them.
 */
const NEW_LIST = "new";

/**
 * The target stays text until `send` parses it. An empty name is valid, because `createList` has a
 * fallback, and a note of only spaces is trimmed to an empty string, which is sent as null.
 */
const schema = z.object({
  list: z.string(),
  name: z.string().trim(),
  target: z
    .string()
    .refine((text) => !getCostError(text), { error: ({ input }) => getCostError(String(input)) }),
  note: z.string().trim(),
});

/**
 * A null target means that the product is in the list without a price, which differs from not
 * being in the list at all.
 */
const describeExistingItem = ({ target_buy_cost: target }: WatchItem) =>
  target === null
    ? "Already in this list, without a target."
    : `Already in this list, with a target of ${formatCurrency(target)}. What you enter here replaces it.`;

/** Shows the service's reason if it refuses the name of a new list, because another list has it. */
const getAddErrorMessage = (asin: string) => (error: unknown) =>
  isApiError(error) && error.kind === "conflict"
    ? error.message
    : messageUnlessForbidden(`Couldn't add ${asin} to the watchlist. Try again.`)(error);

interface WatchlistDialogProps {
  asin: string;
  cost: string;
  source: string;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function WatchlistDialog({ asin, cost, source, open, onOpenChange }: WatchlistDialogProps) {
  const plane = planeOf(source);
  // Nothing is fetched while the dialog is closed.
  const { data: lists, isLoading } = useQuery({ ...watchlistsQuery(plane), enabled: open });
  // This is false while the lists are loading, because `lists` is still undefined. The select then
  // shows "Loading…", and the name field for a first list only appears once the service has
  // returned an empty array.
  const isFirstList = lists?.length === 0;

  /** A copy of the form's "list" field, because the form's defaults depend on the chosen list. */
  const [listId, setListId] = useState("");
  /** The product's entry in the chosen list, if any. Saving a new target changes this entry for the whole team. */
  const existingItem = lists?.find(({ id }) => id === listId)?.items.find((item) => item.asin === asin);
  // The entry's own target comes before the given cost: a target of 12.1 gives "12.10", even if
  // `cost` is "13.99". Without an entry, or with one that has no target, `cost` is used.
  const initialTarget = existingItem?.target_buy_cost?.toFixed(2) ?? cost;

  // Can use `form` although it's declared further down, because this only runs on submit. If the
  // service refuses the name, the error passes through `send`, and the product isn't added.
  async function createList(name: string): Promise<string> {
    const newList = await endpoints.createWatchlist(name || "My watchlist", plane);
    // Select the new list. Otherwise, if adding the product fails, a retry would create a second list.
    form.setValue("list", newList.id);
    return newList.id;
  }

  const form = useForm({
    // After Cancel, the dialog keeps the input, but the user can leave the page without a warning.
    unsavedName: open && "this watchlist",
    recordId: asin,
    schema,
    defaults: {
      list: isFirstList ? NEW_LIST : (lists?.[0]?.id ?? ""),
      name: "",
      target: initialTarget,
      note: "",
    },
    async send({ list, name, target, note }) {
      // Create the check before the first request, so that it refers to the session in which the
      // user submitted the form.
      const isSameSession = createSessionCheck();
      const item = { asin, source, target_buy_cost: parseCostInput(target), note: note || null };
      const id = list === NEW_LIST ? await createList(name) : list;
      // The session may have changed while the list was being created. Without this check, the
      // item could be sent in another session.
      requireSameSession(isSameSession);
      return endpoints.addWatchItem(id, item, plane);
    },
    invalidates: affectedBy.watchlist,
    successMessage: `${asin} added to watchlist`,
    errorMessage: getAddErrorMessage(asin),
    onSuccess: () => onOpenChange(false),
  });
  const selectedListId = useWatch({ control: form.control, name: "list" });
  // Setting state during rendering makes React render again right away, so `existingItem` and
  // `initialTarget` match the selected list before anything is shown. The comparison is needed to
  // end this: once both ids are equal, no further update follows.
  if (selectedListId !== listId) setListId(selectedListId);

  const prefillTarget = useLatestCallback(() => form.setValue("target", initialTarget));
  // Each opening writes the current prefill to the target field. A target typed before Cancel is
  // therefore replaced, while the note and the other fields keep their input.
  useEffect(() => {
    if (open) prefillTarget();
  }, [open, prefillTarget]);

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent size="sm">
        <DialogHeader>
          <DialogTitle>Add {asin} to a watchlist</DialogTitle>
          <DialogDescription>Track it and set the most you'd pay per unit.</DialogDescription>
        </DialogHeader>
        <Form form={form} className="grid gap-4">
          {!isFirstList && (
            <SelectField
              form={form}
              name="list"
              label="Watchlist"
              placeholder={isLoading ? "Loading…" : "Choose a watchlist"}
              options={[
                ...(lists ?? []).map(({ id, name, items }) => ({
                  value: id,
                  label: `${name} (${items.length})`,
                })),
                { value: NEW_LIST, label: "+ New watchlist" },
              ]}
            />
          )}
          {selectedListId === NEW_LIST && (
            <TextField
              form={form}
              name="name"
              label="New watchlist name"
              maxLength={120}
              placeholder="Q4 candidates"
            />
          )}
          <NumberField
            prefix="$"
            form={form}
            name="target"
            label={`${TARGET_BUY_COST_LABEL} per unit (optional)`}
            placeholder="0.00"
            hint={
              existingItem
                ? describeExistingItem(existingItem)
                : "The most you'd pay; saved with the item and shown on your watchlist as its target buy cost."
            }
          />
          <TextField form={form} name="note" label="Note (optional)" />
          <DialogFooter>
            <DialogClose asChild>
              <Button type="button" variant="quiet">
                Cancel
              </Button>
            </DialogClose>
            <SubmitButton form={form} disabled={isLoading || !selectedListId}>
              Add to watchlist
            </SubmitButton>
          </DialogFooter>
        </Form>
      </DialogContent>
    </Dialog>
  );
}
