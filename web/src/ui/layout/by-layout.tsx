import { type ComponentType, createElement } from "react";
import { getLayoutStyle } from "./store.ts";

/**
 * Classes that depend on the layout. Use this like a class string in `mergeClasses` and template strings. It turns into
 * the classes for the active layout.
 */
interface LayoutText {
  toString(): string;
}

/**
 * For components, functions, class strings or tables that differ between the two layouts. The result always behaves
 * like the argument for the active layout. If only the styles differ, add an `aura:` or `sleek:` variant to the class
 * list instead.
 */
export function byLayout(sleek: string, aura: string): LayoutText;
export function byLayout<T extends object>(sleek: T, aura: NoInfer<T>): T;
export function byLayout(sleek: unknown, aura: unknown): unknown {
  return createLayoutProxy(sleek, () => (getLayoutStyle() === "aura" ? aura : sleek));
}

function createLayoutProxy(example: unknown, getActive: () => unknown): unknown {
  if (typeof example === "string") return { toString: () => getActive() as string };
  if (typeof example === "function")
    return (...args: unknown[]) => (getActive() as (...args: unknown[]) => unknown)(...args);
  // Some components are objects, such as those from `memo`.
  const isComponentObject = typeof example === "object" && example !== null && "$$typeof" in example;
  if (isComponentObject) return (props: object) => createElement(getActive() as ComponentType, props);
  return new Proxy(
    {},
    {
      get: (_, key) => Reflect.get(getActive() as object, key),
      has: (_, key) => Reflect.has(getActive() as object, key),
      ownKeys: () => Reflect.ownKeys(getActive() as object),
      getOwnPropertyDescriptor: (_, key) => {
        const property = Reflect.getOwnPropertyDescriptor(getActive() as object, key);
        return property && { ...property, configurable: true };
      },
    },
  );
}
