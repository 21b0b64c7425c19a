/*
 * Checks, for seven simulated days in a row, that the orders predicted up to the end of today are
 * the same ones the account reports once the clock has passed that day.
 */
import { expect, test } from "vitest";
import { DAY } from "#service/kernel/clock.ts";
import { testService } from "#service/testing.ts";
import { getAccount } from "./account.ts";
import type { Order } from "./orders.ts";

const { control, getWorkspace } = testService();

const summarizeOrders = (orders: Order[]) => orders.map(({ id, at, total }) => [id, at, total]);
const getStockState = () =>
  getAccount(getWorkspace("live")).skus.map((it) => [it.available, it.inbound, it.offer?.price]);

test("pending orders don't change the stock, and become the day's orders when it ends", () => {
  for (let days = 0; days < 7; days++) {
    const account = getAccount(getWorkspace("live"));
    const { today } = account;
    const before = getStockState();
    const pending = summarizeOrders(account.getPendingOrders(account.calendar.endOf(today)));
    expect(pending.length).toBeGreaterThan(0);
    // The prediction must leave the real SKUs untouched: a change to their stock, inbound units or
    // price would show up here.
    expect(getStockState()).toEqual(before);
    control.advance(DAY);
    expect(summarizeOrders(getAccount(getWorkspace("live")).getOrders(today, today))).toEqual(pending);
  }
});
