/*
 * Adds, lists and deletes the notes of one product. The form panel and the list panel share no
 * state: each write invalidates qk.notes(asin), which lets the list pick up the change. What the
 * user types passes through the schema before it's sent, and the list renders from the notes query
 * alone.
 */
import { useQuery } from "@tanstack/react-query";
import { Trash2 } from "lucide-react";
import { useWatch } from "react-hook-form";
import { z } from "zod";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { notesQuery } from "#core/api/queries.ts";
import type { ProductNote } from "#core/api/records/research.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { Age } from "#ui/display/relative-time.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { TextareaField, TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { parseNoteTags } from "../product-format.ts";

/**
 * The parsed note differs from what the form holds. The body is trimmed first, so spaces alone
 * fail min(1), and the tags change from one string into an array through parseNoteTags.
 */
const schema = z.object({
  body: z.string().trim().min(1, "Write the note first"),
  tags: z.string().transform(parseNoteTags),
});
/**
 * Holds the form's input shape, so tags is a string here and not an array.
 */
const EMPTY_NOTE = { body: "", tags: "" };

export const ProductNotesTab = ({ asin }: { asin: string }) => (
  <div className="grid gap-4">
    <AddNotePanel asin={asin} />
    <NotesPanel asin={asin} />
  </div>
);

function AddNotePanel({ asin }: { asin: string }) {
  // The ASIN is the form's recordId, which ties a draft to the product it was written for.
  const form = useForm({
    unsavedName: "your note",
    recordId: asin,
    schema,
    defaults: EMPTY_NOTE,
    // The note received here is the schema's output, with the trimmed body and the tag array.
    send: (note) => endpoints.addNote(asin, note),
    // Gives the form blank values after a note is added, so the next one starts empty.
    getNextValues: () => EMPTY_NOTE,
    invalidates: [qk.notes(asin)],
    successMessage: "Note added",
  });
  // Computing a boolean means that this watch triggers a render only when the body changes between
  // blank and not blank, instead of on every keystroke. The trim matches the schema's, so the
  // button is disabled for the same bodies that min(1) rejects.
  const isBlank = useWatch({ control: form.control, compute: ({ body }) => body.trim() === "" });
  return (
    <Panel
      title="Add a note"
      headingAs="h3"
      description="Shared with your team only; notes stay attached to this product."
    >
      <Form form={form} className="grid grid-cols-[minmax(0,24rem)_1fr] items-end gap-3">
        <TextareaField
          form={form}
          name="body"
          label="Note"
          rows={3}
          maxLength={5000}
          placeholder="Supplier quote, packaging check, gating notes…"
          className="col-span-2"
        />
        <TextField
          form={form}
          name="tags"
          label={
            <>
              Tags <span className="font-normal text-ink-3">(optional, comma separated)</span>
            </>
          }
          placeholder="supplier, q4"
        />
        <SubmitButton form={form} disabled={isBlank} className="justify-self-end">
          Add note
        </SubmitButton>
      </Form>
    </Panel>
  );
}

function NotesPanel({ asin }: { asin: string }) {
  const { data: notes, error, refetch } = useQuery(notesQuery(asin));
  // One write serves the whole list, so while a deletion is pending, the Delete buttons of all
  // notes are disabled and a second deletion can't start.
  const removal = useWrite({
    send: (id: string) => endpoints.deleteNote(asin, id),
    invalidates: [qk.notes(asin)],
    awaitsRefetch: true,
  });

  function renderBody() {
    // The order matters. An error replaces the list only when there are no notes to show, so a
    // failed refetch leaves the earlier notes on screen. After that, missing notes mean that
    // loading is still under way, and an empty array means that the product has none.
    if (!notes && error) return <ErrorState dataName="the notes" error={error} onRetry={refetch} />;
    if (!notes) return <TableSkeleton rows={2} />;
    if (notes.length === 0)
      return <p className="text-copy text-ink-2">No notes yet. Write the supplier quote or a check above.</p>;
    // The negative margin offsets the top padding of the first row and the bottom padding of the
    // last.
    return (
      <ul className="-my-3">
        {notes.map((note) => (
          <li key={note.id} className="flex items-start gap-4 border-rule py-3 not-first:border-t">
            <Note {...note} />
            {note.can_delete && (
              <Button
                type="button"
                variant="ghost"
                size="icon-sm"
                aria-label="Delete note"
                disabled={removal.pending}
                onClick={() => removal.run(note.id)}
              >
                <Trash2 aria-hidden="true" />
              </Button>
            )}
          </li>
        ))}
      </ul>
    );
  }

  return (
    <Panel
      title="Notes"
      headingAs="h3"
      actions={
        notes?.length ? (
          <span className="text-ink-3 text-label">{formatCount(notes.length, "note")}</span>
        ) : null
      }
    >
      {renderBody()}
    </Panel>
  );
}

/**
 * The user's own notes say "You" even when an author name is present, and a missing author becomes
 * "A former member". The body keeps its line breaks through whitespace-pre-wrap. Tags double as
 * React keys, so they need to be unique within a note.
 */
const Note = ({ body, mine, author, created_at, tags }: ProductNote) => (
  <div className="grid min-w-0 flex-1 gap-1">
    <p className="wrap-break-word max-w-[90ch] whitespace-pre-wrap text-copy text-ink">{body}</p>
    <p className="flex flex-wrap items-center gap-1.5 text-ink-3 text-label">
      <span className="mr-1">
        {mine ? "You" : (author ?? "A former member")} · <Age timestamp={created_at} />
      </span>
      {tags?.map((tag) => (
        <Badge key={tag} variant="outline" className="max-w-full overflow-hidden">
          {tag}
        </Badge>
      ))}
    </p>
  </div>
);
