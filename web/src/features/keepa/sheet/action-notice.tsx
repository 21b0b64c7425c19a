import { Download } from "lucide-react";
import type { ReactNode } from "react";
import { Button } from "#ui/controls/button.tsx";
import { Panel, PanelHeader } from "#ui/page/panel.tsx";

interface ActionNoticeProps {
  title: string;
  description: string;
  role?: "alert";
  /** The button that loads the content or fixes the problem. */
  children: ReactNode;
}

/** Shown in a sheet instead of content that isn't available yet. */
export const ActionNotice = ({ title, description, role, children }: ActionNoticeProps) => (
  <Panel as="div" role={role ?? "status"}>
    <PanelHeader
      as="h3"
      title={title}
      description={description}
      actions={children}
      className="pb-3 aura:pb-4"
    />
  </Panel>
);

export const LoadButton = ({ onLoad, children }: { onLoad: () => void; children: ReactNode }) => (
  <Button variant="keepa" size="sm" onClick={onLoad}>
    <Download aria-hidden="true" />
    {children}
  </Button>
);
