/*
 * Shows a row of channel controls for each notification category: email frequency, inbox and
 * desktop pop-ups. The rows keep no state of their own. They read the preferences passed down by
 * the parent and report a change through `save`, which gets the whole categories record with one
 * category changed. While a save is pending, the controls in every row are disabled.
 */
import { Lock } from "lucide-react";
import type { CategoryChannels, NotificationCategoryInfo } from "#core/api/records/notifications.ts";
import { InstantSelect } from "#ui/controls/native-select.tsx";
import { Switch } from "#ui/controls/switch.tsx";
import { Badge } from "#ui/display/badge.tsx";
import type { RowElementProps } from "#ui/table/rows-in-view.tsx";
import { Table, TableCaption, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import type { PreferencesState } from "./use-notification-preferences.ts";

/**
 * Applies to a category that has no stored entry yet.
 */
const DEFAULT_CATEGORY_CHANNELS: CategoryChannels = { email: "instant", in_app: true, desktop: true };

const EMAIL_FREQUENCY_LABELS = { instant: "Right away", daily: "Daily digest", weekly: "Weekly", off: "Off" };

export const CategoryTable = ({
  categories,
  ...state
}: PreferencesState & { categories: NotificationCategoryInfo[] }) => (
  <Table resizableColumns={false}>
    <TableCaption className="sr-only">Notification channels by category</TableCaption>
    <TableHeader>
      <TableRow>
        <TableHead>Category</TableHead>
        <TableHead>Email</TableHead>
        <TableHead>In app</TableHead>
        <TableHead>Desktop pop-up</TableHead>
      </TableRow>
    </TableHeader>
    <TableRows rows={categories} rowKey={({ key }) => key}>
      {(category, rowProps) => <CategoryRow category={category} rowProps={rowProps} {...state} />}
    </TableRows>
  </Table>
);

function CategoryRow({
  category,
  rowProps,
  preferences,
  isSaving,
  save,
}: PreferencesState & { category: NotificationCategoryInfo; rowProps: RowElementProps }) {
  // `in_app` says whether the category can go to the inbox at all, while `channels.in_app` below
  // is the member's own choice.
  const { key, label, description, essential, marketing, email_options, in_app } = category;
  const channels = preferences.categories?.[key] ?? DEFAULT_CATEGORY_CHANNELS;
  // Each save replaces the whole `categories` field, so the other categories and this category's
  // other channels must be copied in, or they would be lost. Turning off the inbox for a category
  // without an entry stores { email: "instant", in_app: false, desktop: true }.
  const changeChannels = (changes: Partial<CategoryChannels>) =>
    save({ categories: { ...preferences.categories, [key]: { ...channels, ...changes } } });
  // Pop-ups only show notifications that also go to the inbox.
  const isInInbox = essential || channels.in_app;
  // Also list the stored value, in case it's no longer offered.
  const options = [...new Set([...email_options, channels.email])];
  // The select reads the chosen value by its index in `options`, so the option elements must be
  // rendered in that same order. The desktop switch shows off while the category isn't in the
  // inbox, but the stored `desktop` value stays, so turning the inbox back on restores the pop-up
  // choice.
  return (
    <TableRow {...rowProps}>
      <TableCell className="w-full whitespace-normal py-2">
        <span className="flex items-center gap-1.5 font-medium text-ink">
          {label}
          {essential && <Lock role="img" aria-label="Required" className="size-3.5 text-ink-3" />}
          {marketing && <Badge>Marketing</Badge>}
        </span>
        <span className="block text-ink-3 text-label">{description}</span>
      </TableCell>
      <TableCell>
        <InstantSelect
          aria-label={`${label} email`}
          className="h-7 w-36"
          value={channels.email}
          disabled={essential || isSaving}
          onChange={({ target }) => changeChannels({ email: options[target.selectedIndex] })}
        >
          {options.map((option) => (
            <option key={option} value={option}>
              {EMAIL_FREQUENCY_LABELS[option] ?? option}
            </option>
          ))}
        </InstantSelect>
      </TableCell>
      <TableCell className="text-ink-3">
        {in_app ? (
          <Switch
            aria-label={`${label} in app`}
            className="align-middle"
            checked={channels.in_app}
            disabled={essential || isSaving}
            onCheckedChange={(checked) => changeChannels({ in_app: checked })}
          />
        ) : (
          "Email only"
        )}
      </TableCell>
      <TableCell className="text-ink-3">
        {in_app ? (
          <Switch
            aria-label={`${label} desktop pop-up`}
            className="align-middle"
            checked={channels.desktop && isInInbox}
            disabled={!isInInbox || !preferences.desktop_enabled || isSaving}
            onCheckedChange={(desktop) => changeChannels({ desktop })}
          />
        ) : (
          "Not offered"
        )}
      </TableCell>
    </TableRow>
  );
}
