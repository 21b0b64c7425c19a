import { z } from "zod";
import { after, endpoints } from "#core/api/endpoints.ts";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { Label } from "#ui/controls/label.tsx";
import { Switch } from "#ui/controls/switch.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { useNewerNotes } from "#ui/form/newer-notes.tsx";
import { sendEdit } from "#ui/form/read-then-write.ts";
import { TextareaField, TextField } from "#ui/form/text-fields.tsx";
import { type FormHandle, useForm } from "#ui/form/use-form.ts";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Panel } from "#ui/page/panel.tsx";
import type { OfSeller } from "../parts/seller-parts.tsx";
import { splitTags } from "../seller-lists.ts";
import { isWatching, sellerEditPatch, sellerEditValues, watchPatch } from "./seller-edit.ts";

const schema = z.object({ name: z.string(), tags: z.string(), notes: z.string() });

export const ThisSellerPanel = ({ seller }: OfSeller) => (
  <Panel as="aside" title="This seller" bodyClassName="grid gap-4">
    <WatchSwitch seller={seller} />
    <SellerNotesForm seller={seller} />
  </Panel>
);

function WatchSwitch({ seller }: OfSeller) {
  const canEdit = useCanEdit();
  const change = useWrite({
    send: (isOn: boolean) => endpoints.updateTrackedSeller(seller.id, watchPatch(isOn)),
    refreshes: after.trackedSeller,
    says: (_, isOn) => (isOn ? "Tracking resumed" : "Tracking paused"),
    fails: "Couldn't change tracking",
  });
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
        disabled={!canEdit || change.pending}
        onCheckedChange={(on) => change.run(on)}
      />
    </div>
  );
}

function useTrackedSellerEdit(seller: TrackedSeller) {
  const { id } = seller;
  const readSeller = async () => (await endpoints.trackedSeller(id)).seller;
  const form: FormHandle<z.infer<typeof schema>> = useForm({
    unsaved: "your notes on this seller",
    record: id,
    schema,
    defaults: sellerEditValues(seller),
    send(typed, unedited) {
      const patch = sellerEditPatch(typed, unedited);
      const own = patch.tags;
      return newerNotes.send(
        typed,
        unedited,
        async () => (await readSeller()).notes,
        () =>
          own
            ? sendEdit(
                id,
                { edited: { tags: own }, before: { tags: splitTags(unedited.tags) } },
                async () => ({ tags: (await readSeller()).tags ?? [] }),
                (tags) => endpoints.updateTrackedSeller(id, { ...patch, ...tags }),
              )
            : endpoints.updateTrackedSeller(id, patch),
      );
    },
    refreshes: after.trackedSeller,
    says: "Saved",
    fails: "Couldn't save",
    fieldOf: (loc) => (loc.includes("display_name") ? "name" : undefined),
  });
  const newerNotes = useNewerNotes(form.watch("notes"));
  return { form, notesHint: newerNotes.hint };
}

function SellerNotesForm({ seller }: OfSeller) {
  const canEdit = useCanEdit();
  const { form, notesHint } = useTrackedSellerEdit(seller);
  const field = { form, disabled: !canEdit };
  return (
    <Form form={form} aria-label="Your notes on this seller" className="grid gap-3.5">
      <TextField {...field} name="name" label="Your name for this seller" />
      <TextField {...field} name="tags" label="Tags" placeholder="comma separated" />
      <TextareaField {...field} name="notes" label="Research notes" rows={4} hint={notesHint} />
      {canEdit && (
        <SubmitButton form={form} variant="quiet" className="justify-self-end" disabled={!form.isDirty}>
          Save
        </SubmitButton>
      )}
    </Form>
  );
}
