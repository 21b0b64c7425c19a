/*
 * Turns typed or pasted seller IDs and links into a comparison address and goes there. The full
 * form starts a comparison, while the compact one adds to a comparison that is already open. The
 * typed text is the only state; the IDs, the button and the error are worked out from it and from
 * the current sellers on each render.
 */
import { Plus } from "lucide-react";
import { useState } from "react";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { FieldNote } from "#ui/form/form-field.tsx";
import { canCompare, comparePageLink, MAX_COMPARED_SELLERS, sellerIdsFromText } from "./comparison.ts";

const FULL_TEXTS = {
  formLabel: "Choose sellers to compare",
  placeholder: "Seller IDs or storefront links",
  inputLabel: "Seller IDs to compare",
  help: "Two to five, separated by spaces, commas or new lines. Comparing spends no Keepa tokens.",
};
const COMPACT_TEXTS = {
  formLabel: "Add a seller to the comparison",
  placeholder: "Seller ID",
  inputLabel: "Seller ID to add",
  help: null,
};

export function SellerComparePicker({ current, compact = false }: { current: string[]; compact?: boolean }) {
  const navigate = useAppNavigate();
  const [text, setText] = useState("");
  const newIds = sellerIdsFromText(text);
  // Puts the current sellers first, so added ones become the last columns, and counts an ID that
  // is typed twice or already compared once.
  const ids = [...new Set([...current, ...newIds])];
  // In the compact form the current sellers alone can already satisfy canCompare, so it also asks
  // for a typed ID. The full form can be submitted with what it was given.
  const isEnabled = canCompare(ids) && (!compact || newIds.length > 0);
  const texts = compact ? COMPACT_TEXTS : FULL_TEXTS;

  return (
    <form
      aria-label={texts.formLabel}
      className="grid max-w-2xl gap-2 whitespace-normal"
      onSubmit={(event) => {
        event.preventDefault();
        // Repeats the button's condition, so a submit that reaches the handler some other way
        // still can't open a comparison of one or six sellers.
        if (!isEnabled) return;
        navigate(comparePageLink(ids));
        // Empties the field for the next seller if the form stays on screen after the address
        // changes.
        setText("");
      }}
    >
      <div className="flex items-center gap-2 in-data-snug:flex-wrap">
        <Input
          aria-label={texts.inputLabel}
          placeholder={texts.placeholder}
          autoComplete="off"
          spellCheck={false}
          className={compact ? "h-7 w-24 min-w-24 grow font-normal" : undefined}
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
        <Button
          type="submit"
          variant={compact ? "secondary" : "primary"}
          size={compact ? "sm" : "md"}
          disabled={!isEnabled}
        >
          {compact && <Plus aria-hidden="true" />}
          {compact ? "Add" : "Compare"}
        </Button>
      </div>
      <FieldNote
        error={ids.length > MAX_COMPARED_SELLERS && `Up to ${MAX_COMPARED_SELLERS} sellers at a time.`}
        hint={texts.help}
      />
    </form>
  );
}
