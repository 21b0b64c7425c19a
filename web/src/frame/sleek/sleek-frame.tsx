import type { ReactNode } from "react";

export const SleekFrame = ({ children }: { children: ReactNode }) => (
  <main id="main" tabIndex={-1}>
    {children}
  </main>
);
