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
  return pairOf(sleek, () => (getLayoutStyle() === "aura" ? aura : sleek));
}

function pairOf(member: unknown, active: () => unknown): unknown {
  if (typeof member === "string") return { toString: () => active() as string };
  if (typeof member === "function")
    return (...args: unknown[]) => (active() as (...args: unknown[]) => unknown)(...args);
  if (typeof member === "object" && member !== null && "$$typeof" in member)
    return (props: object) => createElement(active() as ComponentType, props);
  return new Proxy(
    {},
    {
      get: (_, key) => Reflect.get(active() as object, key),
      has: (_, key) => Reflect.has(active() as object, key),
      ownKeys: () => Reflect.ownKeys(active() as object),
      getOwnPropertyDescriptor: (_, key) => {
        const property = Reflect.getOwnPropertyDescriptor(active() as object, key);
        return property && { ...property, configurable: true };
      },
    },
  );
}
