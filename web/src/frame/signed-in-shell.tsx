/*
 * Builds the frame around the signed-in pages, from the session check inward to the layout.
 * `SignedInShell` passes everything through `SessionGate`, which mounts nothing but a splash until
 * the guard lets the user in.
 */
import type { ReactNode } from "react";
import { useSignedInGuard } from "#core/session/desktop-auth-context.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Splash } from "#ui/status/splash.tsx";
import { AssistantProvider } from "./assistant/assistant-state.tsx";
import { AuraFrame } from "./aura/aura-frame.tsx";
import { CommandPaletteProvider } from "./command-palette/command-palette.tsx";
import { LeaveQuestion } from "./leave-question.tsx";
import { useAnchorLinks } from "./navigation/anchor-links.ts";
import { PageMapProvider } from "./page-map/page-map.tsx";
import { SleekFrame } from "./sleek/sleek-frame.tsx";
import { useSlowSaveToast } from "./use-slow-save-toast.ts";

interface ShellProps {
  children: ReactNode;
}

/**
 * Only the Sleek frame has a page map. In the Aura frame, `usePageMap` falls back to a local state
 * that opens nothing.
 */
const AppFrame = byLayout(
  ({ children }: ShellProps) => (
    <PageMapProvider>
      <CommandPaletteProvider>
        <SleekFrame>{children}</SleekFrame>
      </CommandPaletteProvider>
    </PageMapProvider>
  ),
  ({ children }: ShellProps) => (
    <CommandPaletteProvider>
      <AuraFrame>{children}</AuraFrame>
    </CommandPaletteProvider>
  ),
);

/** Hides every page until the user is signed in. */
export const SessionGate = ({ children }: ShellProps) =>
  useSignedInGuard() ? (
    <AssistantProvider>
      <AppFrame>{children}</AppFrame>
    </AssistantProvider>
  ) : (
    <Splash />
  );

/**
 * Being a component inside the gate, it runs these hooks only while the user is signed in. Called
 * directly in `SignedInShell`, they would run before that.
 */
function FrameHooks() {
  useAnchorLinks();
  useSlowSaveToast();
  return null;
}

/** Wraps every page of the signed-in application. */
export const SignedInShell = ({ children }: ShellProps) => (
  <SessionGate>
    {children}
    <FrameHooks />
    <LeaveQuestion />
  </SessionGate>
);
