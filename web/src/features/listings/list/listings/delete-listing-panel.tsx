/*
 * Lets a user delete one listing after typing its SKU. The typed text is local state and, trimmed
 * or not depending on the layout, serves twice: it must equal the listing's SKU before the button
 * is enabled, and it is sent with the request as confirmSku. The mutation shows the result of the
 * submission, and the callback given to run tells the parent through onDeleted, but only if the
 * submission was accepted. Users without canSubmit see a role notice instead of the form.
 */
import { useId, useState } from "react";
import type { Listing } from "#core/api/records/listings.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { PlainForm } from "#ui/form/plain-form.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { listingsMutations, useListingsMutation } from "../../data/mutations.ts";
import { DEMO_WORKSPACE_NOTICE, useIsDemoWorkspace, useListingPermissions } from "../../data/permissions.ts";
import { ListingErrorAlert, ListingRoleNotice } from "../../parts/notices.tsx";
import { showSubmissionResult } from "../../parts/show-submission-result.ts";
import { isAccepted } from "../../parts/statuses.ts";
import { DetailSection } from "../rows-with-detail.tsx";

/**
 * The four keys in the Record are required in both layouts. The optional ones are set by the
 * second layout only, so the first shows no placeholder and compares the text as typed.
 */
type PanelTexts = Record<"about" | "field" | "button" | "accepted", string> & {
  placeholder?: string;
  /**
   * Whether spaces around the typed text are ignored. If set, " AB-1 " confirms the SKU "AB-1";
   * otherwise the extra spaces keep the button disabled.
   */
  trimsInput?: boolean;
};

const getTexts = byLayout<(sku: string) => PanelTexts>(
  (sku) => ({
    about: `Removes the offer ${sku} from Amazon. Amazon keeps the product page; your stock and sales history stay. This can't be undone here.`,
    field: `Type ${sku} to confirm`,
    button: "Delete listing",
    accepted: `Amazon is deleting ${sku}. Check status to confirm.`,
  }),
  (sku) => ({
    about:
      "Removes this SKU's offer at Amazon. The product stays in Amazon's catalog. Type the SKU to confirm.",
    field: "SKU",
    placeholder: sku,
    trimsInput: true,
    button: "Delete from Amazon",
    accepted: `Amazon accepted the deletion of ${sku}.`,
  }),
);

export function DeleteListingPanel({ listing, onDeleted }: { listing: Listing; onDeleted: () => void }) {
  const { canSubmit } = useListingPermissions();
  const isDemo = useIsDemoWorkspace();
  const id = useId();
  const texts = getTexts(listing.sku);
  const [input, setInput] = useState("");
  // Used for both the comparison and the request, so what is sent is exactly the text that enabled
  // the button. The comparison is case-sensitive.
  const confirmSku = texts.trimsInput ? input.trim() : input;
  const deleteMutation = useListingsMutation(listingsMutations.deleteListing, {
    key: ["listings", "delete", listing.id],
    fallbackMessage: "Delete failed",
    // Runs for a submission that came back without an error, which doesn't yet mean that it was
    // accepted. That is why the button's own onSuccess checks isAccepted before it calls
    // onDeleted.
    onSuccess: (submission) => showSubmissionResult(submission, texts.accepted),
  });

  return (
    <DetailSection title="Delete listing">
      {canSubmit ? (
        <PlainForm className="wrap-anywhere contents">
          <p className="text-ink-2">{texts.about}</p>
          <FormField label={texts.field} htmlFor={id}>
            <Input
              id={id}
              autoComplete="off"
              spellCheck={false}
              placeholder={texts.placeholder}
              value={input}
              onChange={({ target }) => setInput(target.value)}
            />
          </FormField>
          <Button
            type="submit"
            variant="danger"
            disabled={confirmSku !== listing.sku || deleteMutation.pending || isDemo}
            loading={deleteMutation.pending}
            title={isDemo ? DEMO_WORKSPACE_NOTICE : undefined}
            onClick={() =>
              deleteMutation.run(
                { id: listing.id, confirmSku },
                { onSuccess: (submission) => isAccepted(submission) && onDeleted() },
              )
            }
            className="w-fit"
          >
            {texts.button}
          </Button>
          <ListingErrorAlert error={deleteMutation.error} />
        </PlainForm>
      ) : (
        <ListingRoleNotice>Deleting a listing needs an admin or owner.</ListingRoleNotice>
      )}
    </DetailSection>
  );
}
