/*
 * Builds tab triggers and tab panels from plain records. The record keys are the tab values, so a
 * trigger opens the panel that has the same key.
 */
import type { ComponentProps, ReactNode } from "react";
import { TabsContent, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";

export const ViewTabsList = ({
  labels,
  ...listProps
}: { labels: Record<string, string> } & ComponentProps<typeof TabsList>) => (
  <TabsList {...listProps}>
    {Object.entries(labels).map(([value, label]) => (
      <TabsTrigger key={value} value={value}>
        {label}
      </TabsTrigger>
    ))}
  </TabsList>
);

/**
 * Object.hasOwn ignores inherited names such as "toString", which fall back to "overview" like
 * null does.
 */
export const getInitialTab = (labels: Record<string, string>, name: string | null) =>
  name !== null && Object.hasOwn(labels, name) ? name : "overview";

export const ViewTabsContent = ({ views }: { views: Record<string, ReactNode> }) =>
  Object.entries(views).map(([value, content]) => (
    <TabsContent key={value} value={value}>
      <div className="grid gap-4">{content}</div>
    </TabsContent>
  ));
