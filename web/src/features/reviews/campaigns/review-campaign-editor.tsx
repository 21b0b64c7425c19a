/*
 * Shows the sheet in which a campaign is created or edited. The form's values are watched and
 * checked on each render, and the resulting problems decide whether a save may go out, whether the
 * preview gets settings and what the problem list says. The normal submit goes through the form
 * and updates the opened campaign or creates one that is turned off. The second button for a new
 * campaign skips the form's send and calls the create action itself, after the same check.
 */
import { useEffect, useId, useRef, useState } from "react";
import { z } from "zod";
import type { ReviewCampaign } from "#core/api/records/reviews.ts";
import { Button } from "#ui/controls/button.tsx";
import { LockedContext } from "#ui/controls/use-disabled.ts";
import { BulletList } from "#ui/display/bullet-list.tsx";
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
import { getTintedBoxClasses } from "#ui/status/callout.tsx";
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
const UNCHECKED_SCHEMA = z.custom<ReviewCampaignForm>();

interface ReviewCampaignEditorProps extends ReviewTabProps {
  /** The campaign as it was when the editor opened. Null for a new campaign. */
  campaign: ReviewCampaign | null;
  /**
   * Has to remove the editor from the page, because the sheet is rendered with `open` fixed and
   * doesn't close by itself.
   */
  onClose: () => void;
}

export function ReviewCampaignEditor({ campaign, overview, actions, onClose }: ReviewCampaignEditorProps) {
  // Ties the submit button in the footer to the form, which it sits outside of, and gives the
  // problem list the id that describes the form.
  const id = useId();
  // A count and not a flag, so that a second failed attempt changes it too and scrolls to the list
  // again.
  const [saveAttempts, setSaveAttempts] = useState(0);
  const form = useForm({
    unsavedName: false,
    recordId: campaign?.id,
    schema: UNCHECKED_SCHEMA,
    defaults: campaign ? campaignToForm(campaign) : REVIEW_CAMPAIGN_DEFAULTS,
    canSend: checkBeforeSaving,
    // An edit sends the original next to the edited values, both converted by the same function so
    // that they can be compared field by field.
    send: (edited, original) =>
      campaign
        ? actions.updateCampaign.runAsync({
            id: campaign.id,
            edited: toCampaignInput(edited),
            original: toCampaignInput(original),
          })
        : actions.createCampaign.runAsync({ settings: toCampaignInput(edited), shouldTurnOn: false }),
    errorMessage: false,
    closeView: onClose,
  });
  const values = form.watch();
  const problems = validateCampaignForm(values);
  // Nothing is listed before the first attempt. After it, the list follows the typing and goes
  // away once the last problem is solved.
  const shouldShowProblems = saveAttempts > 0 && problems.length > 0;
  const isSaving = actions.createCampaign.pending || actions.updateCampaign.pending;

  // Counts the attempt even when it is refused, as that is what reveals the problems. The pending
  // check stops a second save while one is running.
  function checkBeforeSaving(): boolean {
    setSaveAttempts(saveAttempts + 1);
    return problems.length === 0 && !isSaving;
  }

  // Closes the editor only on success, so a failed save leaves the user's input on screen.
  function saveAndTurnOn(): void {
    if (checkBeforeSaving())
      actions.createCampaign.run(
        { settings: toCampaignInput(values), shouldTurnOn: true },
        { onSuccess: onClose },
      );
  }

  const problemListRef = useRef<HTMLDivElement>(null);
  // Runs after the render that added the list, so the ref is already set. When the attempt found
  // no problems, the ref is null and nothing scrolls.
  useEffect(() => {
    if (saveAttempts > 0) problemListRef.current?.scrollIntoView({ block: "center" });
  }, [saveAttempts]);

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
          aria-describedby={shouldShowProblems ? `${id}-problems` : undefined}
          className="grid gap-6 p-5 aura:p-6"
        >
          <LockedContext value={isSaving}>
            <CampaignFields form={form} values={values} overview={overview} />
          </LockedContext>
          {overview.can_manage && (
            <ReviewCampaignPreviewPanel settings={problems.length === 0 ? toCampaignInput(values) : null} />
          )}
          {shouldShowProblems && (
            <div
              ref={problemListRef}
              id={`${id}-problems`}
              role="alert"
              className={getTintedBoxClasses("down")}
            >
              <BulletList items={problems} className="wrap-anywhere text-copy text-ink" />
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
