import type { ComponentType } from "react";

interface FrameFooterProps {
  placement: "sleek-panel" | "sleek-rail" | "aura-foot" | "aura-rail";
}

let FooterContent: ComponentType<FrameFooterProps> | undefined;

/** Sets the content at the bottom of both layouts' sidebars. Call it once, before the first render. */
export function setFrameFooter(component: ComponentType<FrameFooterProps>): void {
  FooterContent = component;
}

export const FrameFooter = (props: FrameFooterProps) => (FooterContent ? <FooterContent {...props} /> : null);
