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
import { isAccepted } from "../../parts/statuses.ts";
import { tellSent } from "../../parts/tell-sent.ts";
import { DetailSection } from "../chosen-rows.tsx";

type Words = Record<"about" | "field" | "button" | "accepted", string> & {
  placeholder?: string;
  trims?: boolean;
};

const wordsFor = byLayout<(sku: string) => Words>(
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
    trims: true,
    button: "Delete from Amazon",
    accepted: `Amazon accepted the deletion of ${sku}.`,
  }),
);

export function DeleteListingPanel({ listing, onDeleted }: { listing: Listing; onDeleted: () => void }) {
  const { canSubmit } = useListingPermissions();
  const isDemo = useIsDemoWorkspace();
  const id = useId();
  const words = wordsFor(listing.sku);
  const [typed, setTyped] = useState("");
  const confirmSku = words.trims ? typed.trim() : typed;
  const removal = useListingsMutation(listingsMutations.deleteListing, {
    key: ["listings", "delete", listing.id],
    fallback: "Delete failed",
    onSuccess: (answer) => tellSent(answer, words.accepted),
  });

  return (
    <DetailSection title="Delete listing">
      {canSubmit ? (
        <PlainForm className="wrap-anywhere contents">
          <p className="text-ink-2">{words.about}</p>
          <FormField label={words.field} htmlFor={id}>
            <Input
              id={id}
              autoComplete="off"
              spellCheck={false}
              placeholder={words.placeholder}
              value={typed}
              onChange={({ target }) => setTyped(target.value)}
            />
          </FormField>
          <Button
            type="submit"
            variant="danger"
            disabled={confirmSku !== listing.sku || removal.pending || isDemo}
            loading={removal.pending}
            title={isDemo ? DEMO_WORKSPACE_NOTICE : undefined}
            onClick={() =>
              removal.run(
                { id: listing.id, confirmSku },
                { onSuccess: (answer) => isAccepted(answer) && onDeleted() },
              )
            }
            className="w-fit"
          >
            {words.button}
          </Button>
          <ListingErrorAlert error={removal.error} />
        </PlainForm>
      ) : (
        <ListingRoleNotice>Deleting a listing needs an admin or owner.</ListingRoleNotice>
      )}
    </DetailSection>
  );
}
