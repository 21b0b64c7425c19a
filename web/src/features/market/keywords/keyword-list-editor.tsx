import { z } from "zod";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { KeywordList } from "#core/api/records/market.ts";
import { Button } from "#ui/controls/button.tsx";
import { pasteAsList } from "#ui/controls/paste-as-list.ts";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { saveListed } from "#ui/form/read-then-write.ts";
import { TextareaField, TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { splitAsins, splitKeywords } from "../parts/typed-text.ts";

const schema = z.object({
  name: z.string().trim().min(1, "Enter a name"),
  keywords: z.string().transform(splitKeywords),
  asins: z.string().transform(splitAsins),
});

const keywordListBody = ({ name, keywords, asins }: KeywordList) => ({
  name,
  keywords: keywords ?? [],
  asins: asins ?? [],
});

const keywordListSaver = (opened?: string) =>
  saveListed(opened, {
    list: endpoints.keywordLists,
    wholeOf: keywordListBody,
    create: endpoints.createKeywordList,
    update: endpoints.updateKeywordList,
  });

const GROWS = "[&_textarea]:max-h-64 [&_textarea]:min-h-24 [&_textarea]:resize-y";

interface KeywordListEditorProps {
  /** Undefined for a new list. */
  list?: KeywordList;
  onClose: () => void;
}

export function KeywordListEditor({ list, onClose }: KeywordListEditorProps) {
  const save = keywordListSaver(list?.id);
  const form = useForm({
    unsaved: "this keyword list",
    record: list?.id,
    schema,
    defaults: {
      name: list?.name ?? "",
      keywords: list?.keywords?.join("\n") ?? "",
      asins: list?.asins?.join("\n") ?? "",
    },
    send: (edited, unedited) => save({ edited, before: list ? schema.parse(unedited) : edited }),
    refreshes: [qk.keywordLists],
    says: "Keyword list saved",
    fails: "Couldn't save the list",
    closes: onClose,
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
        className={GROWS}
      />
      <TextareaField
        form={form}
        name="asins"
        label="Listings to check (optional ASINs)"
        rows={4}
        onPaste={pasteAsList}
        spellCheck={false}
        className={`${GROWS} [&_textarea]:font-mono`}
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
