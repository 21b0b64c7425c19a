import type { ReactElement } from "react";
import { Tooltip, TooltipContent, TooltipTrigger } from "#ui/overlay/tooltip.tsx";

interface SidebarTipProps {
  text: string;
  children: ReactElement;
}

/** Shows the name of an icon in a collapsed sidebar. */
export const SidebarTip = ({ text, children }: SidebarTipProps) => (
  <Tooltip>
    <TooltipTrigger
      asChild
      // Don't show the tooltip when the focus returns after a click.
      onFocus={(event) => event.currentTarget.matches(":focus-visible") || event.preventDefault()}
    >
      {children}
    </TooltipTrigger>
    <TooltipContent side="right" sideOffset={10}>
      {text}
    </TooltipContent>
  </Tooltip>
);
