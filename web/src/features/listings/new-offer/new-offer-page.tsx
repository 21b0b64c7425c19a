/*
 * Builds the page for a new offer from the ASIN and the return path in its URL. NewOfferPage reads
 * the URL and decides when the form starts afresh; NewOffer creates the flow with useOfferDraft
 * and passes it to the view of the current layout. The view gives that one flow to the form, the
 * action bar and the answer, so they share their state. Once an offer is accepted, the page
 * navigates to the return path if there is one; otherwise the user stays with the result.
 */
import { ArrowLeft } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useAppNavigate, useSearchParams } from "#core/page/router-hooks.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { createdSkuReturnPath, getSubmissionUrl, safeReturnPath } from "../listing-links.ts";
import { ProgressMessage } from "../parts/notices.tsx";
import { ListingsPageFrame } from "../parts/page-frame.tsx";
import { isOfferAccepted } from "./lifecycle.ts";
import { OfferActionBar } from "./offer-action-bar.tsx";
import { OfferAnswerView } from "./offer-answer.tsx";
import { OfferForm } from "./offer-form.tsx";
import { type OfferFlow, useOfferDraft } from "./use-offer-draft.ts";

/**
 * The second layout has no back link in the header because its form ends with a cancel button that
 * leads to the same path.
 */
const PAGE = byLayout(
  {
    description:
      "Offer an existing Amazon product, FBA or FBM. Opening this page reads stored data only; Amazon is contacted only when you look something up, validate or submit.",
    hasHeaderBackLink: true,
  },
  {
    description:
      "Offer an existing Amazon product under your seller account, on one form: the product and its type, your price and terms, the SKU. Nothing reaches Amazon until you validate or submit.",
    hasHeaderBackLink: false,
  },
);

export function NewOfferPage() {
  const query = useSearchParams();
  const asin = query.get("asin") ?? "";
  // Null means that the user didn't come from a shipment: the page then shows its normal
  // description and stays put after an accepted offer.
  const returnPath = safeReturnPath(query.get("return"));
  // Counts the forms on this page, because only the first one uses the ASIN from the URL.
  const [formNumber, setFormNumber] = useState(0);
  // A new key makes React mount a fresh NewOffer and drop the old flow with its values and result.
  // "Create another offer" turns the key "0 B0SB000001" into "1 B0SB000001" and starts with an
  // empty ASIN; another ASIN in the URL changes the key as well.
  return (
    <ListingsPageFrame
      title="New offer"
      description={
        returnPath
          ? "Create the offer and you'll return to your shipment with the new SKU added."
          : PAGE.description
      }
      actions={
        returnPath &&
        PAGE.hasHeaderBackLink && (
          <LinkButton href={returnPath}>
            <ArrowLeft aria-hidden="true" />
            Back without creating
          </LinkButton>
        )
      }
    >
      <NewOffer
        key={`${formNumber} ${asin}`}
        asin={formNumber === 0 ? asin : ""}
        returnPath={returnPath}
        onCreateAnother={() => setFormNumber(formNumber + 1)}
      />
    </ListingsPageFrame>
  );
}

interface NewOfferProps {
  asin: string;
  returnPath: string | null;
  onCreateAnother: () => void;
}

function NewOffer({ asin, returnPath, onCreateAnother }: NewOfferProps) {
  const navigate = useAppNavigate();
  const [isReturning, setReturning] = useState(false);
  const flow = useOfferDraft({
    asin,
    // The SKU and ASIN of the accepted submission are added to the return path, so the shipment
    // page can pick up the new product. isReturning is set first, so that a message shows until
    // the other page appears.
    onAccepted(submission) {
      if (!returnPath) return;
      setReturning(true);
      navigate(createdSkuReturnPath(returnPath, submission.sku, submission.asin));
    },
  });
  return (
    <OfferView
      flow={flow}
      returnPath={returnPath}
      returningMessage={isReturning && <ProgressMessage>Returning to your shipment…</ProgressMessage>}
      onCreateAnother={onCreateAnother}
    />
  );
}

/**
 * The views get no ASIN, because the flow was already created with it.
 */
interface OfferViewProps extends Omit<NewOfferProps, "asin"> {
  flow: OfferFlow;
  returningMessage: ReactNode;
}

/** After an offer is accepted, the form stays, but without its buttons. */
function SleekOfferView({ flow, returnPath, returningMessage }: OfferViewProps) {
  // Either false or the accepted submission, so the expressions below can use it both as a
  // condition and as a value.
  const acceptedSubmission = isOfferAccepted(flow.result) && flow.result.submission;
  // Leads to the same address as the automatic navigation in NewOffer.
  const backLink = acceptedSubmission && returnPath && (
    <LinkButton
      variant="secondary"
      href={createdSkuReturnPath(returnPath, acceptedSubmission.sku, acceptedSubmission.asin)}
    >
      Back to your shipment
    </LinkButton>
  );
  return (
    <OfferForm flow={flow} actions={!acceptedSubmission && <OfferActionBar flow={flow} />}>
      <OfferAnswerView flow={flow} after={backLink} />
      {returningMessage}
    </OfferForm>
  );
}

/** After an offer is accepted, the result replaces the form. */
function AuraOfferView({ flow, returnPath, returningMessage, onCreateAnother }: OfferViewProps) {
  // Stands above the early return because React needs the same hooks to be called on each render.
  const navigate = useAppNavigate();
  if (isOfferAccepted(flow.result)) {
    const nextLinks = (
      <>
        <LinkButton href={getSubmissionUrl(flow.result.submission.id)}>View in Submissions</LinkButton>
        <Button variant="plain" onClick={onCreateAnother}>
          Create another offer
        </Button>
      </>
    );
    // While the page is returning to the shipment, the message takes the place of the links. It is
    // false otherwise, and the links appear.
    return (
      <Panel className="max-w-180 p-panel">
        <OfferAnswerView flow={flow} after={returningMessage || nextLinks} />
      </Panel>
    );
  }
  // Without a return path, cancelling leads to the list of listings.
  const actions = (
    <>
      <OfferActionBar flow={flow} />
      <Button variant="plain" size="sm" onClick={() => navigate(returnPath ?? "/listings")} className="w-fit">
        {returnPath ? "Cancel and go back" : "Cancel"}
      </Button>
    </>
  );
  return (
    <OfferForm flow={flow} actions={actions}>
      <OfferAnswerView flow={flow} />
    </OfferForm>
  );
}

/**
 * Both views take the same props, so NewOffer doesn't depend on the layout. The first one simply
 * ignores onCreateAnother.
 */
const OfferView = byLayout(SleekOfferView, AuraOfferView);
