/*
 * Lays out buttons by variant, size, icon-only form and state, followed by a few skeleton shapes.
 * Three lists at the top hold the variants and sizes, and Demo maps over them, so adding an entry
 * to a list adds a button to each row built from it. The buttons have no click handlers, because
 * only their looks are on show.
 */
import { ArrowRight, Download, MoreHorizontal, Plus, Trash2 } from "lucide-react";
import { capitalize } from "#shared/format.ts";
import { Button, type ButtonSize, type ButtonVariant } from "../controls/button.tsx";
import { Skeleton } from "../status/skeleton.tsx";
import { Specimen } from "./specimen.tsx";

/**
 * The "as const" keeps the literal type of each string through the spread, so the list can be
 * checked against ButtonVariant instead of widening to string. The names are also the React keys
 * and, after capitalize, the visible text.
 */
const VARIANTS: ButtonVariant[] = [
  ...(["primary", "secondary", "quiet", "ghost", "subtle", "plain"] as const),
  ...(["amazon", "keepa", "danger", "destructive", "link"] as const),
];
/**
 * Demo maps this list twice within one Specimen. The repeated keys don't clash, because React
 * compares keys only within a single array.
 */
const SIZES: ButtonSize[] = ["lg", "md", "sm", "xs"];
/**
 * Buttons in these sizes contain just an icon that is hidden from assistive technology, so each
 * one needs an aria-label to have a name at all.
 */
const ICON_SIZES: ButtonSize[] = ["icon-lg", "icon", "icon-sm", "icon-xs"];

/**
 * Loading buttons still receive their icon and text as children, which shows how the loading state
 * treats existing content. The two lists under "States" are separate because they cover different
 * variants: "danger" appears only as loading and "ghost" only as disabled.
 */
const Demo = () => (
  <>
    <Specimen name="Variants">
      {VARIANTS.map((variant) => (
        <Button key={variant} variant={variant}>
          {capitalize(variant)}
        </Button>
      ))}
    </Specimen>
    <Specimen name="Sizes">
      {SIZES.map((size) => (
        <Button key={size} size={size} variant="primary">
          <Plus aria-hidden="true" />
          Add product
        </Button>
      ))}
      {SIZES.map((size) => (
        <Button key={size} size={size}>
          Export
          <Download aria-hidden="true" />
        </Button>
      ))}
    </Specimen>
    <Specimen name="Icon only">
      {ICON_SIZES.map((size) => (
        <Button key={size} size={size} aria-label="More">
          <MoreHorizontal aria-hidden="true" />
        </Button>
      ))}
      {ICON_SIZES.map((size) => (
        <Button key={size} size={size} variant="plain" aria-label="Delete">
          <Trash2 aria-hidden="true" />
        </Button>
      ))}
    </Specimen>
    <Specimen name="States">
      {(["primary", "quiet", "danger", "destructive"] as const).map((variant) => (
        <Button key={variant} variant={variant} loading>
          <ArrowRight aria-hidden="true" />
          Saving
        </Button>
      ))}
      {(["primary", "quiet", "ghost", "destructive"] as const).map((variant) => (
        <Button key={variant} variant={variant} disabled>
          Disabled
        </Button>
      ))}
      <Button aria-expanded="true">Menu is open</Button>
      <Button asChild>
        <a href="#buttons">Back to the buttons</a>
      </Button>
    </Specimen>
    <Specimen name="Skeleton">
      <Skeleton className="h-3 w-40" />
      <Skeleton className="size-8 rounded-pill" />
      <Skeleton className="h-16 w-64 rounded-card" />
    </Specimen>
  </>
);

export default { title: "Buttons", order: 10, Demo };
