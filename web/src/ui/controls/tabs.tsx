import { Tabs as Primitive } from "radix-ui";
import {
  type ComponentProps,
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
} from "react";
import { PAGE_TAB, SEGMENT, SEGMENT_GROUP } from "../display/text-styles.ts";
import { KeepMountedContext } from "../hooks/use-leave-guard.ts";
import { mergeClasses } from "../merge-classes.ts";
import { ScrollArrow } from "../page/scroll-arrow.tsx";
import { useScrollEdges } from "../page/use-scroll-edges.ts";
import { BareButton } from "./bare-button.tsx";

interface TabsState {
  /** Whether the tabs have no panels. If so, they work like a radio group, for example to filter a list. */
  isFilter: boolean;
  value: string | undefined;
  /** Registers a panel. The returned function unregisters it. */
  register: () => () => void;
}

const TabsContext = createContext<TabsState>({ isFilter: false, value: undefined, register: () => () => {} });

interface TabsProps extends ComponentProps<typeof Primitive.Root> {
  mode?: "tabs" | "filter";
}

/**
 * Tabs that switch between panels. Without any `TabsContent`, they work as a filter for content that you show yourself.
 */
export function Tabs({
  mode,
  value,
  defaultValue,
  onValueChange,
  orientation = "horizontal",
  className,
  ...attributes
}: TabsProps) {
  const [uncontrolledValue, setUncontrolledValue] = useState(defaultValue);
  const [panelCount, setPanelCount] = useState(0);
  const register = useCallback(() => {
    setPanelCount((count) => count + 1);
    return () => setPanelCount((count) => count - 1);
  }, []);
  const currentValue = value ?? uncontrolledValue;
  const isFilter = mode ? mode === "filter" : panelCount === 0;
  const state = useMemo(
    () => ({ isFilter, value: currentValue, register }),
    [isFilter, currentValue, register],
  );
  return (
    <TabsContext value={state}>
      <Primitive.Root
        data-slot="tabs"
        data-mode={isFilter ? "filter" : "tabs"}
        orientation={orientation}
        value={currentValue ?? ""}
        onValueChange={(next) => {
          setUncontrolledValue(next);
          onValueChange?.(next);
        }}
        className={mergeClasses(
          "group/tabs flex min-w-0 gap-4",
          orientation === "horizontal" && "flex-col",
          className,
        )}
        {...attributes}
      />
    </TabsContext>
  );
}

const ListVariantContext = createContext<"line" | "segment">("line");

interface TabsListProps extends ComponentProps<typeof Primitive.List> {
  variant?: "line" | "segment";
  /** Keeps the tabs visible under the app's header while the page scrolls. */
  sticky?: boolean;
}

const TABS_LIST_VARIANTS = {
  line: "flex w-full items-center gap-1 overflow-x-auto [scrollbar-width:none] aura:gap-5 aura:shadow-[inset_0_-1px_0_var(--rule)]",
  segment: SEGMENT_GROUP,
};

const EDGE_WIDTH = 48;

/** Scrolls the chosen tab into view, without scrolling the page. */
function scrollToActiveTab(list: HTMLElement | null): void {
  const tab = list?.querySelector("[data-state=active]")?.getBoundingClientRect();
  if (!list || !tab) return;
  const { left, right } = list.getBoundingClientRect();
  const hiddenLeft = Math.max(0, left + EDGE_WIDTH - tab.left);
  const hiddenRight = Math.max(0, tab.right + EDGE_WIDTH - right);
  list.scrollLeft += hiddenRight - hiddenLeft;
}

export function TabsList({ variant = "line", sticky, className, children, ...attributes }: TabsListProps) {
  const { isFilter, value } = useContext(TabsContext);
  const { ref, edges, scrollBy } = useScrollEdges<HTMLDivElement>();
  const isLine = variant === "line";
  // biome-ignore lint/correctness/useExhaustiveDependencies: the value says which trigger is the chosen one
  useEffect(() => scrollToActiveTab(ref.current), [value]);
  return (
    <ListVariantContext value={variant}>
      <Primitive.List
        ref={ref}
        data-slot="tabs-list"
        data-variant={variant}
        className={mergeClasses(
          TABS_LIST_VARIANTS[variant],
          sticky && "sticky top-(--app-header-h) z-20 bg-page sleek:-my-2 sleek:py-2",
          "group-data-[orientation=vertical]/tabs:w-fit group-data-[orientation=vertical]/tabs:flex-col group-data-[orientation=vertical]/tabs:items-stretch",
          className,
        )}
        {...(isFilter && { role: "radiogroup" })}
        {...attributes}
      >
        {isLine && edges.start && <ScrollArrow slot="tabs-edge" side="start" onScroll={scrollBy} />}
        {children}
        {isLine && edges.end && <ScrollArrow slot="tabs-edge" side="end" onScroll={scrollBy} />}
      </Primitive.List>
    </ListVariantContext>
  );
}

interface TabsTriggerProps extends ComponentProps<typeof Primitive.Trigger> {
  count?: ReactNode;
}

const TRIGGER_CLASSES = { line: PAGE_TAB, segment: SEGMENT };

export function TabsTrigger({ value, count, className, children, ...attributes }: TabsTriggerProps) {
  const tabs = useContext(TabsContext);
  const variant = useContext(ListVariantContext);
  return (
    <Primitive.Trigger
      asChild
      value={value}
      data-slot="tabs-trigger"
      className={mergeClasses(
        TRIGGER_CLASSES[variant],
        "disabled:pointer-events-none disabled:opacity-40",
        className,
      )}
      {...(tabs.isFilter && {
        role: "radio",
        "aria-checked": value === tabs.value,
        "aria-selected": undefined,
        "aria-controls": undefined,
      })}
      // Prevent the default, because focusing a tab already selects it. A click would select it a second time and show
      // the focus ring.
      onMouseDown={(event) => {
        const trigger = event.currentTarget;
        if (event.button !== 0 || event.ctrlKey || trigger === document.activeElement) return;
        event.preventDefault();
        trigger.focus({ focusVisible: false });
      }}
      // Focus the tab here too, because assistive technology triggers a click without a mouse press.
      onClick={(event) => event.currentTarget.focus()}
      {...attributes}
    >
      <BareButton>
        {children}
        {count != null && (
          <span
            data-slot="tabs-count"
            className="font-normal text-ink-3 text-meta in-data-[state=active]:text-ink-2"
          >
            {count}
          </span>
        )}
      </BareButton>
    </Primitive.Trigger>
  );
}

/** The content of a tab. While it contains unsaved work, it stays mounted even if another tab is open. */
export function TabsContent({ className, ...attributes }: ComponentProps<typeof Primitive.Content>) {
  const { register, value } = useContext(TabsContext);
  useLayoutEffect(register, [register]);
  const [unsavedCount, setUnsavedCount] = useState(0);
  const addUnsavedWork = useCallback(() => {
    setUnsavedCount((count) => count + 1);
    return () => setUnsavedCount((count) => count - 1);
  }, []);
  return (
    <KeepMountedContext value={addUnsavedWork}>
      <Primitive.Content
        data-slot="tabs-content"
        className={mergeClasses("min-w-0 flex-1", className)}
        {...(unsavedCount > 0 && { forceMount: true, hidden: attributes.value !== value })}
        {...attributes}
      />
    </KeepMountedContext>
  );
}
