/*
 * Renders the button and dialog for tracking one seller; the form hook holds the state and sends
 * the requests. Typing updates the text, leaving the field has it parsed, and submitting sends the
 * text itself, so parsing needn't have finished first. The parsed seller below the field shows
 * what was recognized, and a duplicate disables the submit button. Failed requests appear above
 * the buttons.
 */
import { Plus } from "lucide-react";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { TextLink } from "#ui/controls/text-link.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { useLayout } from "#ui/layout/store.ts";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from "#ui/overlay/dialog.tsx";
import { PlaneMark } from "#ui/product/data-plane.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { sellerActivityLink } from "../links.ts";
import { ParsedSeller } from "./parsed-seller.tsx";
import { useTrackSeller } from "./use-track-seller.ts";

/**
 * Shared by both layouts, which only differ in how they frame it.
 */
const SCHEDULE_NOTE =
  "We check their storefront on a schedule (once a day by default, within your workspace's daily budget) and tell you when they add or remove products. You can change what you're told about for each seller later.";

/**
 * There are two ways to close. Cancel only hides the dialog and keeps the entries, whereas closing
 * it through the dialog itself, for example with Escape, also clears them. The disabled prop
 * affects the button that opens the dialog, not a dialog that is already open.
 */
export function TrackSellerDialog({ disabled }: { disabled?: boolean }) {
  // Called outside the dialog's content, so the text, name and running request outlive the content
  // when it closes. Moving it inside would lose the entries after Cancel and the check that spares
  // text typed during a request.
  const form = useTrackSeller();
  // The aura layout puts the schedule note in a callout with a Keepa mark and makes the submit
  // button primary; the behaviour is the same in both.
  const isAura = useLayout().layout === "aura";
  return (
    <Dialog open={form.isOpen} onOpenChange={(open) => (open ? form.setOpen(true) : form.closeAndClear())}>
      <DialogTrigger asChild>
        <Button variant="primary" disabled={disabled}>
          <Plus aria-hidden="true" />
          Track a seller
        </Button>
      </DialogTrigger>
      <DialogContent size="md">
        <DialogHeader>
          <DialogTitle>Track a seller</DialogTitle>
          <DialogDescription>
            Paste the seller's ID, storefront link or seller profile link. Zanquill reads the seller ID from
            the link; it never opens Amazon pages. You don't need an Amazon seller account to track sellers.
          </DialogDescription>
        </DialogHeader>
        <form
          className="grid gap-4"
          onSubmit={(event) => {
            // Stops the browser from submitting the form and reloading the page. The hook's submit
            // function then checks again that the text isn't blank, the seller isn't a known
            // duplicate and no request is running, so pressing Enter follows the same rules as the
            // button.
            event.preventDefault();
            form.submit();
          }}
        >
          <FormField label="Seller ID or link" htmlFor="track-input">
            <Input
              id="track-input"
              required
              autoComplete="off"
              spellCheck={false}
              placeholder="A1B2C3D4E5F6G7 or https://www.amazon.com/sp?seller=…"
              aria-invalid={form.parseState?.error ? true : undefined}
              aria-describedby="track-reading"
              value={form.text}
              onChange={(event) => form.changeText(event.target.value)}
              onBlur={form.parseInput}
            />
            <ParsedSeller id="track-reading" form={form} />
          </FormField>
          <FormField
            label="Name (optional)"
            htmlFor="track-name"
            hint="Keepa fills in the seller's name when it has one; type one to override it."
          >
            <Input
              id="track-name"
              maxLength={120}
              autoComplete="off"
              placeholder="As it appears on Amazon"
              value={form.name}
              onChange={(event) => form.setName(event.target.value)}
            />
          </FormField>
          {isAura ? (
            <Callout role="note" variant="keepa" className="block text-ink-2 text-label">
              <PlaneMark plane="keepa" decorative /> {SCHEDULE_NOTE}
            </Callout>
          ) : (
            <p className="text-ink-2 text-label">{SCHEDULE_NOTE}</p>
          )}
          <p className="text-ink-2 text-label">
            Nothing is sent to Amazon. For alerts on this seller's offers on products you choose, create a{" "}
            <TextLink href={sellerActivityLink("edit")}>seller alert</TextLink>.
          </p>
          <DialogFooter className="flex-wrap">
            {form.errorMessage && (
              <Callout variant="down" className="mb-1 w-full">
                {form.errorMessage}
              </Callout>
            )}
            <Button type="button" onClick={() => form.setOpen(false)}>
              Cancel
            </Button>
            <Button
              type="submit"
              variant={isAura ? "primary" : undefined}
              loading={form.isTracking}
              disabled={!form.canSubmit}
            >
              Track seller
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
