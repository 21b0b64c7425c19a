import type { ComponentProps } from "react";
import { useDisabled } from "./use-disabled.ts";

/** A button without a look. Unlike a native one it keeps the focus when it is switched off. */
export const BareButton = (attributes: ComponentProps<"button">) => (
  <button type="button" {...useDisabled(attributes)} />
);
