import { expect, test } from "vitest";
import { DAY } from "#service/kernel/clock.ts";
import { testService } from "#service/testing.ts";
import { accountOf } from "./account.ts";
import type { Order } from "./orders.ts";

const { control, workspace } = testService();

const outline = (orders: Order[]) => orders.map(({ id, at, total }) => [id, at, total]);
const stock = () =>
  accountOf(workspace("live")).skus.map((it) => [it.available, it.inbound, it.offer?.price]);

test("pending orders don't change the stock, and become the day's orders when it ends", () => {
  for (let days = 0; days < 7; days++) {
    const account = accountOf(workspace("live"));
    const { today } = account;
    const before = stock();
    const pending = outline(account.pendingOrders(account.calendar.endOf(today)));
    expect(pending.length).toBeGreaterThan(0);
    expect(stock()).toEqual(before);
    control.advance(DAY);
    expect(outline(accountOf(workspace("live")).orders(today, today))).toEqual(pending);
  }
});
