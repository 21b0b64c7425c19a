/*
 * Shows the form for creating a keyword list or editing a saved one. The form holds keywords and
 * ASINs as text, with one entry per line, and the schema turns that text into arrays. The saver
 * gets those arrays along with the list's id, which is undefined for a new list. Saving
 * invalidates the keyword lists query, and closing is left to the parent through the callback.
 */
import { z } from "zod";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { KeywordList } from "#core/api/records/market.ts";
import { Button } from "#ui/controls/button.tsx";
import { pasteAsList } from "#ui/controls/paste-as-list.ts";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { createRecordSaver } from "#ui/form/read-then-write.ts";
import { TextareaField, TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { splitAsins, splitKeywords } from "../parts/typed-text.ts";

/**
 * The name is trimmed before its length is checked, so a name of spaces only becomes empty and is
 * rejected.
 */
const schema = z.object({
  name: z.string().trim().min(1, "Enter a name"),
  keywords: z.string().transform(splitKeywords),
  asins: z.string().transform(splitAsins),
});

/**
 * Has the same three fields as the schema's output, with an absent array as an empty one, so a
 * stored record and the form's values share one shape.
 */
const toKeywordListBody = ({ name, keywords, asins }: KeywordList) => ({
  name,
  keywords: keywords ?? [],
  asins: asins ?? [],
});

const createListSaver = (listId?: string) =>
  createRecordSaver(listId, {
    fetchAll: endpoints.keywordLists,
    toFullRecord: toKeywordListBody,
    create: endpoints.createKeywordList,
    update: endpoints.updateKeywordList,
  });

const TEXTAREA_STYLE = "[&_textarea]:max-h-64 [&_textarea]:min-h-24 [&_textarea]:resize-y";

interface KeywordListEditorProps {
  /** Undefined for a new list. */
  list?: KeywordList;
  onClose: () => void;
}

export function KeywordListEditor({ list, onClose }: KeywordListEditorProps) {
  const save = createListSaver(list?.id);
  const form = useForm({
    unsavedName: "this keyword list",
    recordId: list?.id,
    schema,
    defaults: {
      name: list?.name ?? "",
      keywords: list?.keywords?.join("\n") ?? "",
      asins: list?.asins?.join("\n") ?? "",
    },
    // The unedited values are still text, so they go through the schema to become arrays like the
    // edited ones. A new list has no stored version, so its edited values also serve as the
    // original.
    send: (edited, unedited) => save({ edited, original: list ? schema.parse(unedited) : edited }),
    invalidates: [qk.keywordLists],
    successMessage: "Keyword list saved",
    errorMessage: "Couldn't save the list",
    closeView: onClose,
  });
  return (
    <Form form={form} className="mb-3 grid gap-3 border-rule border-b pb-4">
      <TextField form={form} name="name" label="Name" required maxLength={120} autoFocus />
      <TextareaField
        form={form}
        name="keywords"
        label="Keywords (one per line)"
        rows={4}
        onPaste={pasteAsList}
        className={TEXTAREA_STYLE}
      />
      <TextareaField
        form={form}
        name="asins"
        label="Listings to check (optional ASINs)"
        rows={4}
        onPaste={pasteAsList}
        spellCheck={false}
        className={`${TEXTAREA_STYLE} [&_textarea]:font-mono`}
      />
      <div className="flex justify-end gap-2">
        <Button type="button" variant="plain" onClick={onClose}>
          Cancel
        </Button>
        <SubmitButton form={form} disabled={!form.watch("name").trim()}>
          Save list
        </SubmitButton>
      </div>
    </Form>
  );
}
