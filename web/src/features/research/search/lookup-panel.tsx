import { Search } from "lucide-react";
import { type FormEvent, type RefObject, useEffect, useId, useRef, useState } from "react";
import { flushSync } from "react-dom";
import type { ProductIdType } from "#core/api/records/research.ts";
import { Button } from "#ui/button.tsx";
import { mainElement } from "#ui/focus.ts";
import { FormField } from "#ui/form-field.tsx";
import { Input } from "#ui/input.tsx";
import { NativeSelect } from "#ui/native-select.tsx";
import { isTypingTarget, PAGE_SEARCH_MARK } from "#ui/page-keys.ts";
import { Panel } from "#ui/panel.tsx";
import { ID_TYPES, type ProductSearch, tidy } from "./lookup.ts";

interface LookupPanelProps {
  search: ProductSearch;
  onLookUp: (typed: string, idType: ProductIdType) => void;
}

/** Takes an ASIN, a barcode or words, typed or from a scanner. */
export function LookupPanel({ search, onLookUp }: LookupPanelProps) {
  const id = useId();
  const field = useRef<HTMLInputElement>(null);
  const [typed, setTyped] = useState(search.q);
  const [idType, setIdType] = useState(search.idType);

  useEffect(() => field.current?.select(), []);
  useScans(field);

  function submit(event: FormEvent): void {
    event.preventDefault();
    flushSync(() => setTyped(tidy(typed)));
    // The next scan takes the place of this one.
    field.current?.select();
    onLookUp(typed, idType);
  }

  return (
    <Panel
      title="Look up a product"
      description="Paste an ASIN to open it, or search by barcode or keywords."
    >
      <form role="search" onSubmit={submit} className="flex flex-wrap items-end gap-3">
        <FormField
          label="ASIN, UPC, EAN, ISBN or keyword"
          htmlFor={`${id}-text`}
          className="flex-[1_1_18rem]"
        >
          <Input
            ref={field}
            id={`${id}-text`}
            type="text"
            autoFocus
            autoComplete="off"
            spellCheck={false}
            placeholder="e.g. B0SB000001, 008600000017 or water bottle"
            value={typed}
            onChange={(event) => setTyped(event.target.value)}
            {...PAGE_SEARCH_MARK}
          />
        </FormField>
        <FormField label="Search as" htmlFor={`${id}-type`} className="w-48">
          <NativeSelect
            id={`${id}-type`}
            value={idType}
            onChange={(event) => setIdType(event.target.value as ProductIdType)}
          >
            {Object.entries(ID_TYPES).map(([value, label]) => (
              <option key={value} value={value}>
                {label}
              </option>
            ))}
          </NativeSelect>
        </FormField>
        <Button type="submit" variant="primary" disabled={!typed.trim()} className="h-field">
          <Search aria-hidden="true" />
          Search
        </Button>
      </form>
    </Panel>
  );
}

/** A scanned barcode gets to the field from wherever on the page the focus is, such as a button just pressed. */
function useScans(field: RefObject<HTMLInputElement | null>): void {
  useEffect(() => {
    function onKeyDown({ key, target, ctrlKey, altKey, metaKey }: KeyboardEvent): void {
      if (!/^\d$/.test(key) || ctrlKey || altKey || metaKey || isTypingTarget(target)) return;
      if (target !== document.body && !mainElement()?.contains(target as Element)) return;
      field.current?.focus();
      field.current?.select();
    }
    window.addEventListener("keydown", onKeyDown);
    return () => window.removeEventListener("keydown", onKeyDown);
  }, [field]);
}
