/*
 * Side panel with two separate editors for one seller: a switch that pauses or resumes tracking at
 * once, and a form for name, tags and notes that saves on submit. Both refresh the same queries
 * afterwards. A form save passes through two layers. The notes layer can compare with the notes
 * now stored, and inside it the seller save reads the stored tags again, but only if the tags were
 * edited.
 */
import { z } from "zod";
import { affectedBy, endpoints } from "#core/api/endpoints.ts";
import type { TrackedSeller, TrackedSellerChanges } from "#core/api/records/seller-tracking.ts";
import { Label } from "#ui/controls/label.tsx";
import { Switch } from "#ui/controls/switch.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { useNotesConflict } from "#ui/form/notes-conflict.tsx";
import { sendEdit } from "#ui/form/read-then-write.ts";
import { TextareaField, TextField } from "#ui/form/text-fields.tsx";
import { type FormHandle, useForm } from "#ui/form/use-form.ts";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Panel } from "#ui/page/panel.tsx";
import type { SellerProps } from "../parts/seller-parts.tsx";
import { splitTags } from "../seller-lists.ts";
import { isWatching, sellerEditPatch, toFormValues, watchPatch } from "./seller-edit.ts";

/**
 * Tags are edited as one comma-separated text and split into a list only for saving. Empty text is
 * accepted in all three fields.
 */
const schema = z.object({ name: z.string(), tags: z.string(), notes: z.string() });

export const ThisSellerPanel = ({ seller }: SellerProps) => (
  <Panel as="aside" title="This seller" bodyClassName="grid gap-4">
    <WatchSwitch seller={seller} />
    <SellerNotesForm seller={seller} />
  </Panel>
);

function WatchSwitch({ seller }: SellerProps) {
  const canEdit = useCanEdit();
  const changeTracking = useWrite({
    send: (isOn: boolean) => endpoints.updateTrackedSeller(seller.id, watchPatch(isOn)),
    invalidates: affectedBy.trackedSeller,
    // The second argument is the value given to run, so the message names the requested state, not
    // the one shown before.
    successMessage: (_, isOn) => (isOn ? "Tracking resumed" : "Tracking paused"),
    errorMessage: "Couldn't change tracking",
  });
  // The switch keeps no state of its own. It shows the seller record, so it moves once the
  // refreshed record arrives, and it is disabled while the write is pending.
  const isOn = isWatching(seller);
  return (
    <div className="flex items-center justify-between gap-4 border-rule border-b pb-4">
      <div className="grid gap-1">
        <Label htmlFor="watch-seller">Watch this seller's storefront</Label>
        <p className="text-ink-3 text-label">
          {isOn ? "Checked on schedule; changes go to your alerts." : "Paused: no checks, no alerts."}
        </p>
      </div>
      <Switch
        id="watch-seller"
        checked={isOn}
        disabled={!canEdit || changeTracking.pending}
        onCheckedChange={(on) => changeTracking.run(on)}
      />
    </div>
  );
}

/**
 * Gives the save steps the seller as stored now, since the prop may be older than a colleague's
 * last change.
 */
const fetchSeller = async (id: string) => (await endpoints.trackedSeller(id)).seller;

/** Saves the edited fields. If the tags were edited, colleagues' changes to the other tags are kept. */
function saveSellerEdit(id: string, patch: TrackedSellerChanges, originalTags: string[]) {
  // An emptied tag list is still truthy in JavaScript, so removing every tag takes the merging
  // path below. Only a patch without tags is sent directly.
  if (!patch.tags) return endpoints.updateTrackedSeller(id, patch);
  // The final callback spreads the patch first and the resulting tags after it. In the other order
  // the tags as typed here would replace the merged ones.
  return sendEdit(
    id,
    { edited: { tags: patch.tags }, original: { tags: originalTags } },
    async () => ({ tags: (await fetchSeller(id)).tags ?? [] }),
    ({ tags }) => endpoints.updateTrackedSeller(id, { ...patch, tags }),
  );
}

function useTrackedSellerEdit(seller: TrackedSeller) {
  const { id } = seller;
  // The type is written out because the form and the notes conflict below refer to each other, and
  // TypeScript can't infer a type from such a circle.
  const form: FormHandle<z.infer<typeof schema>> = useForm({
    unsavedName: "your notes on this seller",
    recordId: id,
    schema,
    defaults: toFormValues(seller),
    // Uses a constant declared further down. That works because sending starts with a submit,
    // after this hook has run to its end. The unedited tags text is split the same way as typed
    // tags, so original and edited lists can be compared.
    send: (values, uneditedValues) =>
      notesConflict.send(
        values,
        uneditedValues,
        async () => (await fetchSeller(id)).notes,
        () => saveSellerEdit(id, sellerEditPatch(values, uneditedValues), splitTags(uneditedValues.tags)),
      ),
    invalidates: affectedBy.trackedSeller,
    successMessage: "Saved",
    errorMessage: "Couldn't save",
    // The service calls this field display_name and the form calls it name. Without the mapping,
    // an error about the name would have no field to appear at.
    getFieldName: (loc) => (loc.includes("display_name") ? "name" : undefined),
  });
  // Watches the notes text so that the hint can follow what is being typed.
  const notesConflict = useNotesConflict(form.watch("notes"));
  return { form, notesHint: notesConflict.hint };
}

function SellerNotesForm({ seller }: SellerProps) {
  const canEdit = useCanEdit();
  const { form, notesHint } = useTrackedSellerEdit(seller);
  const fieldProps = { form, disabled: !canEdit };
  return (
    <Form form={form} aria-label="Your notes on this seller" className="grid gap-3.5">
      <TextField {...fieldProps} name="name" label="Your name for this seller" />
      <TextField {...fieldProps} name="tags" label="Tags" placeholder="comma separated" />
      <TextareaField {...fieldProps} name="notes" label="Research notes" rows={4} hint={notesHint} />
      {canEdit && (
        <SubmitButton form={form} variant="quiet" className="justify-self-end" disabled={!form.isDirty}>
          Save
        </SubmitButton>
      )}
    </Form>
  );
}
