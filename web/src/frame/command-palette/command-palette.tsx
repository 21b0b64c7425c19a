import { createContext, type ReactNode, useContext } from "react";

interface CommandPalette {
  open(): void;
}

const CommandPaletteContext = createContext<CommandPalette>({ open: () => {} });
export const useCommandPalette = () => useContext(CommandPaletteContext);

export const CommandPaletteProvider = ({ children }: { children: ReactNode }) => children;
