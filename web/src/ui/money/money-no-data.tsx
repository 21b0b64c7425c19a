/*
 * Renders the empty state for a period without posted money, taking the default text and the
 * optional action from the same context so that the two agree.
 */
import type { ReactNode } from "react";
import { Button } from "../controls/button.tsx";
import { Link } from "../controls/link.tsx";
import { EmptyState } from "../status/states.tsx";
import { NOTHING_POSTED_IN_PERIOD } from "./money.ts";
import { moneyEmptyAction, moneyEmptyText, useMoneyContext } from "./use-money-context.ts";

interface MoneyNoDataProps {
  title?: ReactNode;
  /**
   * Replaces the default text, but the action stays.
   */
  children?: ReactNode;
  className?: string;
}

/** Explains why a period has no posted money, and offers the one action that may help. */
export function MoneyNoData({ title = NOTHING_POSTED_IN_PERIOD, children, className }: MoneyNoDataProps) {
  const context = useMoneyContext();
  // May be empty, for example for a user who can't sync; then there is no button.
  const action = moneyEmptyAction(context);
  return (
    <EmptyState
      title={title}
      className={className}
      actions={
        action && (
          <Button asChild size="sm">
            <Link href={action.href}>{action.label}</Link>
          </Button>
        )
      }
    >
      {children ?? moneyEmptyText(context)}
    </EmptyState>
  );
}
