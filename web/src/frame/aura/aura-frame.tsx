import type { ReactNode } from "react";

export const AuraFrame = ({ children }: { children: ReactNode }) => (
  <main id="main" tabIndex={-1}>
    {children}
  </main>
);
