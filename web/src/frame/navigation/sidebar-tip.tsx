import type { ReactElement } from "react";
import { Tooltip, TooltipContent, TooltipTrigger } from "#ui/overlay/tooltip.tsx";

interface SidebarTipProps {
  text: string;
  children: ReactElement;
}

/** Names an icon of a folded sidebar. */
export const SidebarTip = ({ text, children }: SidebarTipProps) => (
  <Tooltip>
    <TooltipTrigger
      asChild
      // The focus that comes back after a click asks for nothing.
      onFocus={(event) => event.currentTarget.matches(":focus-visible") || event.preventDefault()}
    >
      {children}
    </TooltipTrigger>
    <TooltipContent side="right" sideOffset={10}>
      {text}
    </TooltipContent>
  </Tooltip>
);
