/*
 * Provides the parts that the tag screens share: a chip, a color picker and the fields for a new
 * tag. The chip and the picker keep no state and report through callbacks, while `NewTagFields`
 * holds the typed name and the chosen color until it passes them to `onSubmit`. The caller decides
 * when the name is emptied, at once or after a successful save, by calling the function it gets
 * along with the tag.
 */
import { Check, X } from "lucide-react";
import { RadioGroup } from "radix-ui";
import { useState } from "react";
import type { NewLeadTag } from "#core/api/records/sourcing.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Tag } from "#ui/display/badge.tsx";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { LEAD_TAG_COLORS } from "./tag-colors.ts";

/**
 * Counts the text as typed, so spaces at the ends use up some of the 40 characters although they
 * are trimmed before saving.
 */
export const MAX_TAG_LENGTH = 40;

const FOCUS_STYLE = "outline-focus focus-visible:outline-2 focus-visible:outline-offset-1";

interface LeadTagChipProps {
  name: string;
  color: string;
  selected?: boolean;
  onClick?: () => void;
  /**
   * Has no effect together with `onClick`, because the whole chip is then a button, and buttons
   * can't be nested.
   */
  onRemove?: () => void;
}

export function LeadTagChip({ name, color, selected = false, onClick, onRemove }: LeadTagChipProps) {
  const tag = (
    <Tag color={color} title={name} className="min-w-0 bg-transparent text-inherit text-label">
      {name}
    </Tag>
  );
  const chipStyle = mergeClasses(
    "inline-flex h-6 w-fit max-w-full items-center rounded-tag px-0.5 inset-ring",
    selected ? "bg-well text-ink inset-ring-line-2" : "text-ink-2 inset-ring-line",
  );
  return onClick ? (
    <button
      type="button"
      aria-pressed={selected}
      onClick={onClick}
      className={`${chipStyle} ${FOCUS_STYLE} hover:bg-hover`}
    >
      {tag}
    </button>
  ) : (
    <span className={chipStyle}>
      {tag}
      {onRemove && (
        <button
          type="button"
          aria-label={`Remove tag ${name}`}
          onClick={onRemove}
          className={`grid size-5 shrink-0 place-items-center rounded-tag text-ink-3 hover:text-ink ${FOCUS_STYLE}`}
        >
          <X aria-hidden="true" className="size-3" />
        </button>
      )}
    </span>
  );
}

export const TagColorPicker = ({
  value = "",
  onChange,
}: {
  /**
   * The `value` of a palette entry, not its hex code. It is left out for a custom color, and the
   * default keeps the radio group controlled.
   */
  value?: string;
  onChange: (value: string) => void;
}) => (
  <RadioGroup.Root
    aria-label="Tag colour"
    value={value}
    onValueChange={onChange}
    className="relative flex shrink-0 gap-1"
  >
    {LEAD_TAG_COLORS.map(({ value, label, hex }) => (
      <RadioGroup.Item
        key={value}
        value={value}
        aria-label={label}
        title={label}
        style={{ background: hex }}
        className={`grid size-4.5 place-items-center rounded-pill forced-color-adjust-none ${FOCUS_STYLE}`}
      >
        <RadioGroup.Indicator>
          <Check aria-hidden="true" strokeWidth={3} className="size-3 text-black" />
        </RadioGroup.Indicator>
      </RadioGroup.Item>
    ))}
  </RadioGroup.Root>
);

interface NewTagFieldsProps {
  action: string;
  pending: boolean;
  /** `clearInput` empties the name and keeps the color. */
  onSubmit: (tag: NewLeadTag, clearInput: () => void) => void;
}

/** Not a `<form>`, because a lead's form can contain it, and forms can't be nested. */
export function NewTagFields({ action, pending, onSubmit }: NewTagFieldsProps) {
  const [text, setText] = useState("");
  const [color, setColor] = useState<string>(LEAD_TAG_COLORS[0].value);
  // Spaces alone count as no name: they neither enable the button nor turn on the leave guard.
  const name = text.trim();
  const disabled = !name || pending;
  // Guards only the name, so a changed color alone doesn't hold the user back.
  useLeaveGuard(name !== "", "a new tag");
  /** Keeps the text if the user has changed it since. */
  const clearInput = () => setText((current) => (current === text ? "" : current));
  // `clearInput` remembers the text of this submit. If "Gift" was sent and the input says "Gifts"
  // by the time the save ends, "Gifts" stays.
  const submit = () => onSubmit({ name, color }, clearInput);
  return (
    <div className="flex flex-wrap items-center gap-2">
      <Input
        aria-label="New tag name"
        placeholder="New tag"
        autoComplete="off"
        maxLength={MAX_TAG_LENGTH}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => {
          // While text is being composed with an input method, Enter confirms the characters and
          // must not submit the tag.
          if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
          // Keeps Enter from submitting a surrounding lead form. It comes before the `disabled`
          // check, so that Enter in an empty input doesn't submit that form either.
          event.preventDefault();
          if (!disabled) submit();
        }}
        className="w-24 flex-1"
      />
      <TagColorPicker value={color} onChange={setColor} />
      <Button type="button" size="sm" loading={pending} disabled={disabled} onClick={submit}>
        {action}
      </Button>
    </div>
  );
}
