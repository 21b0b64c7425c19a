import { useCallback } from "react";

export type Places = ReturnType<typeof createPlaces>;

/** The controls at which a form's messages are drawn, by their fields' names. */
export function createPlaces() {
  const elements = new Map<string | undefined, HTMLElement>();
  const isInSight = (name: string | undefined) => elements.get(name)?.checkVisibility() ?? false;
  return {
    elements,
    isInSight,
    /** A date or time that is half typed has the empty text as its value, so no schema can tell. */
    halfTyped: () =>
      [...elements].flatMap(([name, element]) =>
        name && element instanceof HTMLInputElement && element.validity.badInput && isInSight(name)
          ? { name, message: `Use a valid ${element.type === "time" ? "time" : "date"}` }
          : [],
      ),
    /** Takes the focus to the one of these fields that stands first on the page. */
    focusFirst(names: (string | undefined)[]): void {
      const [first] = names
        .filter(isInSight)
        .flatMap((name) => elements.get(name) ?? [])
        .sort((a, b) => (a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1));
      first?.focus();
    },
  };
}

/** The `ref` of the element at which the messages for `name` show. */
export const usePlace = ({ elements }: Places, name: string) =>
  useCallback(
    (element: HTMLElement | null) => {
      if (element) elements.set(name, element);
      else elements.delete(name);
    },
    [elements, name],
  );
