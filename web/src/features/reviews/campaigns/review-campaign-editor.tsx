import { useEffect, useId, useRef, useState } from "react";
import { z } from "zod";
import type { ReviewCampaign } from "#core/api/records/reviews.ts";
import { Button } from "#ui/controls/button.tsx";
import { Locked } from "#ui/controls/use-disabled.ts";
import { Bullets } from "#ui/display/bullets.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { useForm } from "#ui/form/use-form.ts";
import {
  Sheet,
  SheetContent,
  SheetDescription,
  SheetFooter,
  SheetHeader,
  SheetTitle,
} from "#ui/overlay/sheet.tsx";
import { tintedBox } from "#ui/status/callout.tsx";
import type { ReviewTabProps } from "../page/use-review-actions.ts";
import { CampaignFields } from "./campaign-fields.tsx";
import {
  campaignToForm,
  REVIEW_CAMPAIGN_DEFAULTS,
  type ReviewCampaignForm,
  toCampaignInput,
  validateCampaignForm,
} from "./campaign-form.ts";
import { ReviewCampaignPreviewPanel } from "./review-campaign-preview.tsx";

/** Accepts all values, because this form lists its problems in one place instead of at the fields. */
const ANY_VALUES = z.custom<ReviewCampaignForm>();

interface ReviewCampaignEditorProps extends ReviewTabProps {
  /** The campaign as it was when the editor opened. Null for a new campaign. */
  campaign: ReviewCampaign | null;
  onClose: () => void;
}

export function ReviewCampaignEditor({ campaign, overview, actions, onClose }: ReviewCampaignEditorProps) {
  const id = useId();
  const [attempts, setAttempts] = useState(0);
  const form = useForm({
    unsaved: false,
    record: campaign?.id,
    schema: ANY_VALUES,
    defaults: campaign ? campaignToForm(campaign) : REVIEW_CAMPAIGN_DEFAULTS,
    maySend: attempt,
    send: (edited, before) =>
      campaign
        ? actions.updateCampaign.runAsync({
            id: campaign.id,
            edited: toCampaignInput(edited),
            before: toCampaignInput(before),
          })
        : actions.createCampaign.runAsync({ settings: toCampaignInput(edited), turnsOn: false }),
    fails: false,
    closes: onClose,
  });
  const values = form.watch();
  const problems = validateCampaignForm(values);
  const showsProblems = attempts > 0 && problems.length > 0;
  const isSaving = actions.createCampaign.pending || actions.updateCampaign.pending;

  function attempt(): boolean {
    setAttempts(attempts + 1);
    return problems.length === 0 && !isSaving;
  }

  function saveAndTurnOn(): void {
    if (attempt())
      actions.createCampaign.run(
        { settings: toCampaignInput(values), turnsOn: true },
        { onSuccess: onClose },
      );
  }

  const problemList = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (attempts > 0) problemList.current?.scrollIntoView({ block: "center" });
  }, [attempts]);

  return (
    <Sheet open onOpenChange={onClose}>
      <SheetContent size="md">
        <SheetHeader>
          <SheetTitle className="truncate">
            {campaign ? `Edit ${campaign.name}` : "New review campaign"}
          </SheetTitle>
          <SheetDescription>
            Sends Amazon's standard “Request a Review” once per order, inside Amazon's window (5–30 days after
            delivery). Amazon writes and sends the message; there is no custom text.
          </SheetDescription>
        </SheetHeader>
        <Form
          form={form}
          id={id}
          aria-describedby={showsProblems ? `${id}-problems` : undefined}
          className="grid gap-6 p-5 aura:p-6"
        >
          <Locked value={isSaving}>
            <CampaignFields form={form} values={values} overview={overview} />
          </Locked>
          {overview.can_manage && (
            <ReviewCampaignPreviewPanel settings={problems.length === 0 ? toCampaignInput(values) : null} />
          )}
          {showsProblems && (
            <div ref={problemList} id={`${id}-problems`} role="alert" className={tintedBox("down")}>
              <Bullets items={problems} className="wrap-anywhere text-copy text-ink" />
            </div>
          )}
        </Form>
        <SheetFooter>
          <Button type="button" onClick={onClose}>
            Cancel
          </Button>
          <SubmitButton
            form={form}
            formId={id}
            variant={campaign ? "primary" : "quiet"}
            loading={isSaving}
            disabled={isSaving}
          >
            {campaign ? "Save changes" : "Save, turned off"}
          </SubmitButton>
          {!campaign && (
            <Button type="button" variant="primary" disabled={isSaving} onClick={saveAndTurnOn}>
              Save and turn on
            </Button>
          )}
        </SheetFooter>
      </SheetContent>
    </Sheet>
  );
}
