/*
 * Shows the controls for moving around and acting on data: tabs, selects, toolbars, menus, side
 * sheets and detail headers. Most of them are given default values and run on their own state.
 * Views and Planes are the exceptions, since ViewsMenu and PlaneSwitch are handed their current
 * value and report changes through callbacks. Demo places Views inside the sample toolbar and
 * Planes beside the other single-choice controls.
 */
import { Columns3, Copy, Filter, Search, Trash2 } from "lucide-react";
import { useState } from "react";
import type { DataPlane } from "#core/api/plane.ts";
import { Button } from "../controls/button.tsx";
import { Input } from "../controls/input.tsx";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "../controls/select-menu.tsx";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "../controls/tabs.tsx";
import { Badge } from "../display/badge.tsx";
import { KeyValueList, KeyValueRow } from "../display/key-value.tsx";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuLabel,
  ContextMenuSeparator,
  ContextMenuTrigger,
} from "../overlay/context-menu.tsx";
import {
  Sheet,
  SheetClose,
  SheetContent,
  SheetDescription,
  SheetFooter,
  SheetHeader,
  SheetTitle,
  SheetTrigger,
} from "../overlay/sheet.tsx";
import { type SavedView, ViewsMenu } from "../overlay/views-menu.tsx";
import { DetailHeader } from "../page/detail-header.tsx";
import { Toolbar, ToolbarButton, ToolbarGroup, ToolbarSeparator, ToolbarSpacer } from "../page/toolbar.tsx";
import { PlaneMark, PlaneNote, PlaneSwitch } from "../product/data-plane.tsx";
import { OpenOnAmazonMenuItem } from "../product/product-links.tsx";
import { Specimen } from "./specimen.tsx";

/**
 * Long enough to put pressure on the width of the tab list, which is capped in the Demo. The Demo
 * picks out entries by position: index 3, "Returns", carries the count of 14, and index 4,
 * "Storage", is disabled. Reordering the list moves both states to other tabs.
 */
const REPORTS = ["Overview", "Sales", "Fees", "Returns", "Storage", "Advertising", "Reimbursements", "Taxes"];
/**
 * Kept as literals with "as const", because the sheet's side prop gets these values and a plain
 * string array would lose them.
 */
const SIDES = ["right", "left", "top", "bottom"] as const;

/**
 * Keeps the saved views in memory, standing in for storage: saving, renaming and deleting last
 * until the component unmounts. Each handler builds a new array instead of changing the old one,
 * because React skips the update when it gets the same reference back. A newly saved view uses its
 * name as its id.
 */
function Views() {
  // One view is the default, and the other has a name long enough to test how the menu handles its
  // width.
  const [views, setViews] = useState<SavedView[]>([
    { id: "1", name: "Low stock", isDefault: true },
    { id: "2", name: "Best sellers in Kitchen with more than 40% margin" },
  ]);
  // Undefined until a view is applied, so the menu starts with none active. The setter is passed
  // straight to onApply.
  const [activeId, setActiveId] = useState<string>();
  return (
    <ViewsMenu
      views={views}
      activeId={activeId}
      showCount
      onApply={setActiveId}
      defaultOption="Open inventory with this view"
      onSave={(name, { isDefault }) => setViews([...views, { id: name, name, isDefault }])}
      onRename={(id, name) => setViews(views.map((view) => (view.id === id ? { ...view, name } : view)))}
      onDelete={(id) => setViews(views.filter((view) => view.id !== id))}
    />
  );
}

/**
 * A wrapper that exists to hold the state, as Demo itself uses no hooks.
 */
function Planes() {
  // The type argument keeps the state to valid planes; without it "amazon" would be inferred as
  // string.
  const [plane, setPlane] = useState<DataPlane>("amazon");
  return <PlaneSwitch label="Source" value={plane} onChange={setPlane} />;
}

/**
 * The period tabs have no TabsContent, because there they serve as a plain choice between values.
 * Each side gets a Sheet of its own, so the four open independently, and asChild makes the given
 * Button the trigger or close control instead of nesting one button in another. DetailHeader
 * receives onNext but no counterpart for going back, and its handlers are empty, so clicking them
 * changes nothing.
 */
const Demo = () => (
  <>
    <Specimen name="Tabs">
      <Tabs defaultValue="Overview" className="w-full max-w-xl">
        <TabsList>
          {REPORTS.map((report, index) => (
            <TabsTrigger
              key={report}
              value={report}
              count={index === 3 ? 14 : undefined}
              disabled={index === 4}
            >
              {report}
            </TabsTrigger>
          ))}
        </TabsList>
        {REPORTS.map((report) => (
          <TabsContent key={report} value={report}>
            {report} of the last 30 days.
          </TabsContent>
        ))}
      </Tabs>
    </Specimen>
    <Specimen name="Single choice">
      <Tabs defaultValue="30">
        <TabsList variant="segment" aria-label="Period">
          <TabsTrigger value="7">7 days</TabsTrigger>
          <TabsTrigger value="30">30 days</TabsTrigger>
          <TabsTrigger value="90">90 days</TabsTrigger>
        </TabsList>
      </Tabs>
      <Planes />
      <Select defaultValue="profit">
        <SelectTrigger aria-label="Sort by">
          <SelectValue />
        </SelectTrigger>
        <SelectContent position="popper">
          <SelectItem value="profit">Highest profit</SelectItem>
          <SelectItem value="rank">Best rank</SelectItem>
          <SelectItem value="age" disabled>
            Oldest stock
          </SelectItem>
        </SelectContent>
      </Select>
    </Specimen>
    <Specimen name="Toolbar">
      <Toolbar label="Inventory tools" className="w-full">
        <ToolbarGroup label="Find" grow>
          <Input data-toolbar-field="" type="search" aria-label="Search" placeholder="Search SKU or ASIN" />
        </ToolbarGroup>
        <ToolbarButton count={2} active>
          <Filter aria-hidden="true" />
          Filters
        </ToolbarButton>
        <ToolbarButton iconOnly aria-label="Columns">
          <Columns3 aria-hidden="true" />
        </ToolbarButton>
        <ToolbarSeparator />
        <Views />
        <ToolbarSpacer />
        <ToolbarButton disabled>Export</ToolbarButton>
        <ToolbarButton variant="primary">Restock 12</ToolbarButton>
      </Toolbar>
      <Toolbar label="Selection" variant="inline">
        <ToolbarButton>
          <Search aria-hidden="true" />
          Research
        </ToolbarButton>
        <Button size="sm">Add tag</Button>
      </Toolbar>
    </Specimen>
    <Specimen name="Context menu">
      <ContextMenu>
        <ContextMenuTrigger className="grid h-20 w-full place-items-center rounded-card border border-line-2 border-dashed text-ink-2">
          Right-click this row
        </ContextMenuTrigger>
        <ContextMenuContent>
          <ContextMenuLabel>LUNCH-BAM-12</ContextMenuLabel>
          <OpenOnAmazonMenuItem asin="B0C4T9LQ2M" />
          <ContextMenuItem>
            <Copy aria-hidden="true" />
            Copy ASIN
          </ContextMenuItem>
          <ContextMenuSeparator />
          <ContextMenuItem variant="destructive">
            <Trash2 aria-hidden="true" />
            Remove
          </ContextMenuItem>
        </ContextMenuContent>
      </ContextMenu>
    </Specimen>
    <Specimen name="Side sheet">
      {SIDES.map((side) => (
        <Sheet key={side}>
          <SheetTrigger asChild>
            <Button className="capitalize">{side}</Button>
          </SheetTrigger>
          <SheetContent side={side}>
            <SheetHeader>
              <SheetTitle>Shipment FBA18K2</SheetTitle>
              <SheetDescription>4 boxes to Phoenix</SheetDescription>
            </SheetHeader>
            <div className="px-5 py-2 aura:px-6">
              <KeyValueList>
                <KeyValueRow label="Status">
                  <Badge variant="up">Received</Badge>
                </KeyValueRow>
                <KeyValueRow label="Units">480</KeyValueRow>
                <KeyValueRow label="Missing">2</KeyValueRow>
              </KeyValueList>
            </div>
            <SheetFooter>
              <SheetClose asChild>
                <Button variant="quiet">Done</Button>
              </SheetClose>
              <Button variant="primary">Report missing units</Button>
            </SheetFooter>
          </SheetContent>
        </Sheet>
      ))}
    </Specimen>
    <Specimen name="Detail header">
      <div className="w-full max-w-lg overflow-hidden rounded-panel bg-panel shadow-card inset-ring inset-ring-edge">
        <DetailHeader
          title="Bamboo lunch box with cutlery"
          caption="B0C4T9LQ2M"
          onNext={() => {}}
          fullPageHref="/research/B0C4T9LQ2M"
          onClose={() => {}}
        />
        <p className="p-panel text-ink-2">142 units in stock.</p>
      </div>
    </Specimen>
    <Specimen name="Data sources">
      <PlaneMark plane="amazon" label essential />
      <PlaneMark plane="keepa" label essential />
      <PlaneMark plane="both" label essential />
      <PlaneNote plane="keepa" essential />
    </Specimen>
  </>
);

/**
 * Gallery uses the title for the heading, the navigation link and the anchor, so renaming it also
 * changes the section's link to "#navigation-and-tools".
 */
export default { title: "Navigation and tools", order: 100, Demo };
