import type { ComponentProps } from "react";
import { useDisabled } from "./use-disabled.ts";

/** An unstyled button. Unlike a native one, it keeps the focus when it becomes disabled. */
export const BareButton = (attributes: ComponentProps<"button">) => (
  <button type="button" {...useDisabled(attributes)} />
);
