import { useCallback } from "react";

export type Places = ReturnType<typeof createPlaces>;

/** Keeps track of where a form shows its errors, by the names of the fields. */
export function createPlaces() {
  const elements = new Map<string | undefined, HTMLElement>();
  const isInSight = (name: string | undefined) => elements.get(name)?.checkVisibility() ?? false;
  return {
    elements,
    isInSight,
    /** A half-typed date or time has an empty value, so a schema can't detect it. */
    halfTyped: () =>
      [...elements].flatMap(([name, element]) =>
        name && element instanceof HTMLInputElement && element.validity.badInput && isInSight(name)
          ? { name, message: `Use a valid ${element.type === "time" ? "time" : "date"}` }
          : [],
      ),
    /** Focuses the field that comes first on the page. */
    focusFirst(names: (string | undefined)[]): void {
      const [first] = names
        .filter(isInSight)
        .flatMap((name) => elements.get(name) ?? [])
        .sort((a, b) => (a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1));
      first?.focus();
    },
  };
}

/** Returns a `ref` for the element where errors about the field `name` appear. */
export const usePlace = ({ elements }: Places, name: string) =>
  useCallback(
    (element: HTMLElement | null) => {
      if (element) elements.set(name, element);
      else elements.delete(name);
    },
    [elements, name],
  );
