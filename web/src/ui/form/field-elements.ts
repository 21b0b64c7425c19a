import { useCallback } from "react";

export type FieldElements = ReturnType<typeof createFieldElements>;

/** Keeps track of the elements where a form shows its errors, by field name. */
export function createFieldElements() {
  const elements = new Map<string | undefined, HTMLElement>();
  const isInSight = (name: string | undefined) => elements.get(name)?.checkVisibility() ?? false;
  return {
    elements,
    isInSight,
    /** Returns the fields with a half-typed date or time. A schema can't detect these, because their value is empty. */
    findHalfTypedFields() {
      const fields: { name: string; message: string }[] = [];
      for (const [name, element] of elements) {
        const isHalfTyped = element instanceof HTMLInputElement && element.validity.badInput;
        if (name && isHalfTyped && isInSight(name))
          fields.push({ name, message: `Use a valid ${element.type === "time" ? "time" : "date"}` });
      }
      return fields;
    },
    /** Focuses whichever of these fields comes first on the page. */
    focusFirst(names: (string | undefined)[]): void {
      const [first] = names
        .filter(isInSight)
        .map((name) => elements.get(name)!)
        .sort((a, b) => (a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1));
      first?.focus();
    },
  };
}

/** Returns a `ref` for the element where errors about the field `name` appear. */
export const useFieldElementRef = ({ elements }: FieldElements, name: string) =>
  useCallback(
    (element: HTMLElement | null) => {
      if (element) elements.set(name, element);
      else elements.delete(name);
    },
    [elements, name],
  );
