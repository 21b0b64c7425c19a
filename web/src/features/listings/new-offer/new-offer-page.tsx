import { ArrowLeft } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useAppNavigate, useSearchParams } from "#core/page/router-hooks.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { createdSkuReturnPath, safeReturnPath, submissionLink } from "../listing-links.ts";
import { Working } from "../parts/notices.tsx";
import { ListingsPageFrame } from "../parts/page-frame.tsx";
import { isOfferAccepted } from "./lifecycle.ts";
import { OfferActionBar } from "./offer-action-bar.tsx";
import { OfferAnswerView } from "./offer-answer.tsx";
import { OfferForm } from "./offer-form.tsx";
import { type OfferFlow, useOfferDraft } from "./use-offer-draft.ts";

const PAGE = byLayout(
  {
    about:
      "Offer an existing Amazon product, FBA or FBM. Opening this page reads stored data only; Amazon is contacted only when you look something up, validate or submit.",
    leavesFromHeader: true,
  },
  {
    about:
      "Offer an existing Amazon product under your seller account, on one form: the product and its type, your price and terms, the SKU. Nothing reaches Amazon until you validate or submit.",
    leavesFromHeader: false,
  },
);

export function NewOfferPage() {
  const query = useSearchParams();
  const asin = query.get("asin") ?? "";
  const returnPath = safeReturnPath(query.get("return"));
  // Counts the forms on this page, because only the first one uses the ASIN from the URL.
  const [round, setRound] = useState(0);
  return (
    <ListingsPageFrame
      title="New offer"
      description={
        returnPath
          ? "Create the offer and you'll return to your shipment with the new SKU added."
          : PAGE.about
      }
      actions={
        returnPath &&
        PAGE.leavesFromHeader && (
          <LinkButton href={returnPath}>
            <ArrowLeft aria-hidden="true" />
            Back without creating
          </LinkButton>
        )
      }
    >
      <NewOffer
        key={`${round} ${asin}`}
        asin={round === 0 ? asin : ""}
        returnPath={returnPath}
        onAnother={() => setRound(round + 1)}
      />
    </ListingsPageFrame>
  );
}

interface NewOfferProps {
  asin: string;
  returnPath: string | null;
  onAnother: () => void;
}

function NewOffer({ asin, returnPath, onAnother }: NewOfferProps) {
  const navigate = useAppNavigate();
  const [isReturning, setReturning] = useState(false);
  const flow = useOfferDraft({
    asin,
    onAccepted(sub) {
      if (!returnPath) return;
      setReturning(true);
      navigate(createdSkuReturnPath(returnPath, sub.sku, sub.asin));
    },
  });
  return (
    <Stage
      flow={flow}
      returnPath={returnPath}
      returning={isReturning && <Working>Returning to your shipment…</Working>}
      onAnother={onAnother}
    />
  );
}

interface StageProps extends Omit<NewOfferProps, "asin"> {
  flow: OfferFlow;
  returning: ReactNode;
}

/** After an offer is accepted, the form stays, but without its buttons. */
function SleekStage({ flow, returnPath, returning }: StageProps) {
  const accepted = isOfferAccepted(flow.result) && flow.result.sub;
  const back = accepted && returnPath && (
    <LinkButton variant="secondary" href={createdSkuReturnPath(returnPath, accepted.sku, accepted.asin)}>
      Back to your shipment
    </LinkButton>
  );
  return (
    <OfferForm flow={flow} actions={!accepted && <OfferActionBar flow={flow} />}>
      <OfferAnswerView flow={flow} after={back} />
      {returning}
    </OfferForm>
  );
}

/** After an offer is accepted, the result replaces the form. */
function AuraStage({ flow, returnPath, returning, onAnother }: StageProps) {
  const navigate = useAppNavigate();
  if (isOfferAccepted(flow.result)) {
    const onward = (
      <>
        <LinkButton href={submissionLink(flow.result.sub.id)}>View in Submissions</LinkButton>
        <Button variant="plain" onClick={onAnother}>
          Create another offer
        </Button>
      </>
    );
    return (
      <Panel className="max-w-180 p-panel">
        <OfferAnswerView flow={flow} after={returning || onward} />
      </Panel>
    );
  }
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

const Stage = byLayout(SleekStage, AuraStage);
