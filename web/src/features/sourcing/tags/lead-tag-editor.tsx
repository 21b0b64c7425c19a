/*
 * Edits the tag names of one lead. The parent owns the list: it comes in as `value`, and every
 * change goes out through `onChange` as a new array. Tags are added by clicking one the lead
 * doesn't have yet or by typing a name, which is also created in the workspace if it is missing
 * there.
 */
import { useRef } from "react";
import { hasTag } from "./tag-names.ts";
import { LeadTagChip, NewTagFields } from "./tag-parts.tsx";
import { useLeadTags, useNewLeadTag } from "./use-lead-tags.ts";

const CHIPS_STYLE = "flex min-w-0 flex-wrap items-center gap-1.5";

export function LeadTagEditor({ value, onChange }: { value: string[]; onChange: (names: string[]) => void }) {
  const { tags, colorOf, isError } = useLeadTags();
  const newTag = useNewLeadTag();
  // Ignores case, so a lead tagged "fba" isn't offered "FBA".
  const unusedTags = tags.filter(({ name }) => !hasTag(value, name));
  const editor = useRef<HTMLDivElement>(null);

  /** Changes the tags, and moves the focus to the input, because the clicked tag disappears. */
  function changeTags(names: string[]) {
    // Takes the first `input` inside the editor, so one placed above the name field would get the
    // focus instead.
    editor.current?.querySelector("input")?.focus({ preventScroll: true });
    onChange(names);
  }
  function addTag(name: string) {
    // A name the lead already has, in any case, doesn't call `onChange`.
    if (!hasTag(value, name)) changeTags([...value, name]);
  }

  return (
    <div className="grid grid-cols-1 gap-2" ref={editor}>
      <fieldset aria-label="This lead's tags" className={`${CHIPS_STYLE} min-h-6`}>
        {value.length === 0 && <span className="text-ink-3 text-label">No tags yet</span>}
        {value.map((name) => (
          <LeadTagChip
            key={name}
            name={name}
            color={colorOf(name)}
            selected
            onRemove={() => changeTags(value.filter((other) => other !== name))}
          />
        ))}
      </fieldset>
      {isError && (
        <p role="status" className="text-ink-3 text-label">
          Tags couldn't be loaded right now.
        </p>
      )}
      {unusedTags.length > 0 && (
        <fieldset aria-label="Add a tag" className={CHIPS_STYLE}>
          {unusedTags.map(({ id, name }) => (
            <LeadTagChip key={id} name={name} color={colorOf(name)} onClick={() => addTag(name)} />
          ))}
        </fieldset>
      )}
      <NewTagFields
        action="Add"
        pending={newTag.pending}
        onSubmit={(tag, clearInput) => {
          // Not waited for: the lead gets the name and the input is emptied while the workspace
          // tag may still be saving.
          newTag.createIfMissing(tag);
          addTag(tag.name);
          clearInput();
        }}
      />
    </div>
  );
}
