import { QueryClientProvider } from "@tanstack/react-query";
import { type ReactNode, useState } from "react";
import { AuthProvider } from "../session/desktop-auth-context.tsx";
import { createQueryClient } from "../session/query-client.ts";

export function AppProviders({ children }: { children: ReactNode }) {
  const [cache] = useState(createQueryClient);
  return (
    <QueryClientProvider client={cache}>
      <AuthProvider>{children}</AuthProvider>
    </QueryClientProvider>
  );
}
