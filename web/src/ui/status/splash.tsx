import { Logo } from "../display/logo.tsx";
import { LoadingDots } from "./loading-dots.tsx";

/** Fills the window until it is clear whether the user is signed in. */
export const Splash = () => (
  <div aria-busy="true" className="grid min-h-dvh place-content-center justify-items-center gap-5">
    <Logo
      title={null}
      className="sleek:size-10 sleek:animate-pulse aura:size-11 aura:transition-[opacity,scale] aura:duration-300 aura:ease-out aura:starting:scale-90 aura:starting:opacity-0"
    />
    <span className="sr-only">Checking your session…</span>
    <LoadingDots />
  </div>
);
