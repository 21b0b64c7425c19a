import { expect, test } from "vitest";
import { DAY } from "#service/kernel/clock.ts";
import { random } from "#service/kernel/random.ts";
import { US } from "#service/kernel/samples.ts";
import { createService, type Service, WORKSPACES, writeState } from "#service/kernel/service.ts";
import { type Account, accountOf } from "./account.ts";
import { type ImportedLine, lineKey } from "./changes.ts";
import { calendarOf, dayText, FIRST_DAY, parseDay } from "./days.ts";
import { sellerIdOf } from "./offers.ts";
import { isListed, type Sku, type Story } from "./sku.ts";
import { addUp, figuresOf, type Sums } from "./sums.ts";

const NOW = "2026-03-10T18:00:00Z";

function open(sample: keyof typeof WORKSPACES = "live", service: Service = createService({ clock: NOW })) {
  const workspace = service.workspaces.get(WORKSPACES[sample].id)!;
  const pass = (days: number) => {
    service.clock.advance(days * DAY);
    accountOf(workspace);
  };
  const restart = () => {
    writeState(service, "all");
    return open(sample, createService({ clock: service.clock.now() }, new Map(service.store.written)));
  };
  return { service, workspace, account: accountOf(workspace), pass, restart };
}

const told = (account: Account, story: Story) => account.skus.find((sku) => sku.story === story)!;
const ever = (account: Account, only?: Sku) =>
  account.total(FIRST_DAY, account.today, only && ((sku) => sku === only));
const bestSellers = (account: Account) =>
  account.skus
    .filter(isListed)
    .filter((sku) => !sku.story && sku.channel === "FBA" && sku.condition === "new_new" && sku.available > 5)
    .sort((a, b) => account.pace(b).units90 - account.pace(a).units90);
const lot = (sku: string, day: number, units: number, landed: number) => ({
  sku,
  day,
  units,
  landed,
  extra: 0,
  supplier: null,
});
const charge = (key: string, day: number, rest?: Partial<ImportedLine>): ImportedLine => ({
  key,
  day,
  kind: "fee",
  sku: null,
  order: null,
  units: 0,
  amount: -1234,
  ...rest,
});

/** Makes one change of every kind, over several months. */
function work({ account, workspace, pass }: ReturnType<typeof open>) {
  const [first, second] = bestSellers(account);
  const { asin } = workspace.world.products.find((it) => account.skusOf(it.asin).length === 0)!;
  account.setPrices(first!, { price: 999, min: null });
  account.setPrices(first!, { price: first!.offer.price + 500, max: undefined });
  account.remove(second!);
  account.list({ sku: "NEW-1", asin, channel: "FBA", condition: "new_new", price: 1599 });
  const [id] = account.addLots([lot("NEW-1", account.today, 30, 400)]);
  const sent = account.send([{ sku: "NEW-1", units: 40 }]);
  account.recall(account.send([{ sku: first!.sku, units: 7 }]));
  account.importLines([charge("a", account.today - 20)]);
  pass(5);
  account.addLots([{ ...lot("NEW-1", account.today - 5, 40, 410), id }]);
  account.receive(sent, [{ sku: "NEW-1", units: 25 }], false);
  pass(2);
  account.receive(sent, [{ sku: "NEW-1", units: 38 }], true);
  for (const prices of [{ price: 1299 }, { min: 900 }, { price: 1199 }]) account.setPrices(first!, prices);
  pass(120);
}

test("sums are the same however they are grouped, even after changes and months", () => {
  const business = open();
  const { account } = business;
  const withoutOrders = (sums: Sums) => ({ ...sums, orders: 0 });
  const check = ({ uploaded } = { uploaded: 0 }) => {
    const [from, to] = [account.today - 365, account.today];
    const total = account.total(from, to);
    expect(total.revenue).toBeGreaterThan(0);
    expect(addUp(account.daily(from, to))).toEqual(total);
    for (const keyOf of [
      (sku: Sku) => sku.sku,
      (sku: Sku) => sku.product?.brand,
      (sku: Sku) => sku.channel,
    ]) {
      expect(withoutOrders(addUp(account.grouped(from, to, keyOf).values()))).toEqual(withoutOrders(total));
    }
    const lines = account.postings(from, to);
    expect(lines.reduce((sum, it) => sum + it.amount + it.referral + it.fulfilment + it.promotion, 0)).toBe(
      figuresOf(total).posted,
    );
    expect(account.settlements().reduce((sum, { payout }) => sum + payout, uploaded)).toBe(
      figuresOf(account.total(FIRST_DAY, account.settledThrough)).posted,
    );
    const orders = account.orders(from, account.postedThrough).filter(({ cancelled }) => !cancelled);
    expect(orders).toHaveLength(total.orders);
    expect(orders.reduce((sum, order) => sum + order.total, 0)).toBe(total.revenue);
    expect(orders.some(({ items }) => items.length > 1)).toBe(true);
  };
  check();
  work(business);
  check({ uploaded: -1234 });
});

test("charges a month's storage only for units that arrived before it ended", () => {
  const { account, workspace, pass } = open();
  workspace.postingLagDays = 0;
  const { asin } = workspace.world.products.find((it) => account.skusOf(it.asin).length === 0)!;
  const offer = { sku: "NEW-1", asin, condition: "new_new", price: 99_900 };
  account.list({ ...offer, channel: "FBA" });
  const sent = account.send([{ sku: "NEW-1", units: 40 }]);
  const charges = () =>
    account
      .postings(account.today - 90, account.today)
      .filter(({ kind, sku }) => kind === "storage" && sku?.sku === "NEW-1");
  pass(24);
  account.receive(sent, [{ sku: "NEW-1", units: 40 }], true);
  pass(10);
  expect(charges()).toEqual([]);
  pass(31);
  expect(charges()).toHaveLength(1);
});

test("bought units are either sold, held or lost, and the costs add up too if none were lost", () => {
  const business = open();
  const { account, workspace } = business;
  workspace.postingLagDays = 0;
  const kept = account.skus.filter(isListed).find((it) => it.channel === "FBM" && it.available > 0)!;
  const atHome = kept.available;
  account.list({ ...kept, asin: kept.asin!, price: kept.offer.price, channel: "FBA" });
  expect(kept.available).toBe(0);
  work(business);
  const sold = account.grouped(FIRST_DAY, account.today, (sku) => sku);
  const recorded = account.skus.filter(({ story }) => !["no-cost", "used-up", "unlisted"].includes(story!));
  for (const sku of recorded) {
    const { units = 0, cost = 0, withoutCost = 0 } = sold.get(sku) ?? {};
    const { held, value } = account.stock(sku);
    expect(Math.min(sku.available, sku.reserved, sku.inbound), sku.sku).toBeGreaterThanOrEqual(0);
    const all = units + held + sku.lost + (sku === kept ? atHome : 0);
    expect([all, withoutCost], sku.sku).toEqual([sku.lots.reduce((sum, it) => sum + it.units, 0), 0]);
    if (!sku.lost && sku !== kept)
      expect(cost + value!).toBe(sku.lots.reduce((sum, it) => sum + it.units * it.landed, 0));
    expect(account.ages(sku).reduce((sum, age) => sum + age.units, 0)).toBe(sku.available);
  }
  expect(account.sku("NEW-1")).toMatchObject({ lost: 2, inbound: 0 });
  expect(sold.get(account.sku("NEW-1")!)!.units).toBeGreaterThan(0);
});

test("loses no unit or cent in a year of random purchases, shipments, corrections and changes between FBA and FBM", () => {
  const { account, workspace, pass, restart } = open();
  workspace.postingLagDays = 0;
  const dice = random("a year");
  const products = workspace.world.products.filter(({ asin }) => account.skusOf(asin).length === 0);
  const own = products.slice(0, 15).map(({ asin, basePrice }) => ({
    name: `OWN-${asin}`,
    offer: { sku: `OWN-${asin}`, asin, condition: "new_new", price: Math.round(basePrice * 70) },
    /** Units that are neither sent nor offered. */
    atHome: 0,
  }));
  const sent: { id: string; of: (typeof own)[number]; units: number; counted: number }[] = [];

  function work(it: (typeof own)[number]) {
    const { name, offer } = it;
    const sku = account.sku(name);
    const offered = sku?.channel === "FBM" ? sku.available : 0;
    const atAmazon = sku?.channel === "FBA" ? sku.available + sku.reserved : 0;
    const units = dice.int(0, it.atHome);
    const [lately] = dice.sample(sent, 1);
    const purchase = sku && dice.pick(sku.lots);
    dice.pick([
      () => {
        const bought = dice.int(5, 40);
        account.addLots([lot(name, account.today, bought, dice.int(100, 900))]);
        it.atHome += bought;
      },
      () => purchase && account.addLots([{ ...purchase, sku: name, landed: dice.int(100, 900) }]),
      () => {
        account.list({ ...offer, channel: "FBM", quantity: offered + units });
        it.atHome += atAmazon - units;
      },
      () => {
        account.list({ ...offer, channel: "FBA" });
        it.atHome += offered;
      },
      () => {
        if (!sku || !isListed(sku)) return;
        account.remove(sku);
        it.atHome += offered;
      },
      () => {
        sent.push({ id: account.send([{ sku: name, units }]), of: it, units, counted: 0 });
        it.atHome -= units;
      },
      () => {
        if (!lately) return;
        const before = lately.counted;
        lately.counted = dice.int(before, lately.units);
        if (account.sku(lately.of.name)!.channel === "FBM") lately.of.atHome += lately.counted - before;
        const isClosed = dice.chance(0.3);
        account.receive(lately.id, [{ sku: lately.of.name, units: lately.counted }], isClosed);
        if (isClosed) sent.splice(sent.indexOf(lately), 1);
      },
      () => {
        if (!lately || dice.chance(0.7)) return;
        account.recall(lately.id);
        lately.of.atHome += lately.units - lately.counted;
        sent.splice(sent.indexOf(lately), 1);
      },
    ])();
  }
  for (let day = 0; day < 365; day++, pass(1)) for (const it of dice.sample(own, 4)) work(it);

  for (const record of [account, restart().account]) {
    const sales = Map.groupBy(
      record.postings(record.today - 366, record.today).filter(({ kind }) => kind === "sale"),
      ({ sku }) => sku?.sku,
    );
    expect(own.filter(({ name }) => sales.has(name)).length).toBeGreaterThan(10);
    for (const { name, atHome } of own) {
      const sku = record.sku(name)!;
      const paid = sku.lots.flatMap(({ units, landed }) => Array<number>(units).fill(landed));
      const bought = paid.length;
      const sold = sales.get(name) ?? [];
      expect(sold.map(({ cost }) => cost)).toEqual(
        sold.map(({ units }) => paid.splice(0, units).reduce((sum, cost) => sum + cost, 0)),
      );
      expect(bought - paid.length + sku.lost + record.stock(sku).held + atHome, name).toBe(bought);
    }
  }
});

test("a restart restores the record, and the next days are the same as without it", () => {
  const business = open();
  work(business);
  const again = business.restart();
  const picture = ({ account, pass }: typeof business) => {
    pass(10);
    return {
      skus: account.skus.map(({ product, ...sku }) => sku),
      days: account.daily(FIRST_DAY, account.today),
      orders: account.orders(account.today - 30, account.today).map(({ id }) => id),
      next: account.addLots([lot("NEW-1", account.today, 1, 1)]),
    };
  };
  expect(picture(again)).toEqual(picture(business));
});

test("a change only affects the sales of its own SKU, and only from that day on", () => {
  const [plain, changed] = [open(), open()];
  const [dear, gone] = bestSellers(changed.account);
  const { today } = plain.account;
  changed.account.setPrices(dear!, { price: dear!.offer.price * 3 });
  changed.account.remove(gone!);
  const [before, after] = [plain, changed].map(({ account, pass }) => {
    pass(60);
    const since = account.grouped(today, today + 60, ({ sku }) => sku);
    const revenue = account.skus.map(({ sku }) => since.get(sku)?.revenue ?? 0);
    return { past: account.total(FIRST_DAY, today - 1), revenue };
  });
  expect(after!.past).toEqual(before!.past);
  expect(
    changed.account.skus.filter(({ index }) => before!.revenue[index] !== after!.revenue[index]),
  ).toEqual([dear!, gone!].sort((a, b) => a.index - b.index));
  expect(after!.revenue[gone!.index]).toBe(0);
  expect(after!.revenue[dear!.index]).toBeLessThan(before!.revenue[dear!.index]! / 2);
});

test("a sale takes its cost from the oldest lot that isn't dated after it", () => {
  const { account } = open();
  const sku = told(account, "no-cost");
  const { units } = ever(account, sku);
  expect(figuresOf(ever(account, sku))).toMatchObject({ withoutCost: units, profit: null });

  account.addLots([lot(sku.sku, account.today + 3, 1000, 900)]);
  expect(ever(account, sku).withoutCost).toBe(units);
  expect(account.stock(sku)).toMatchObject({ value: null, futureLots: 1 });

  const [newer] = account.addLots([lot(sku.sku, FIRST_DAY, 1000, 300), lot(sku.sku, FIRST_DAY - 1, 2, 100)]);
  expect(ever(account, sku)).toMatchObject({ withoutCost: 0, cost: 200 + (units - 2) * 300 });

  account.removeLot(newer!);
  expect(ever(account, sku)).toMatchObject({ withoutCost: units - 2, cost: 200 });
  account.addLots([lot(sku.sku, account.today, 1, 900)]);
  const { held, ...valued } = account.stock(sku);
  expect(valued).toMatchObject({ value: held * 900, estimatedUnits: held - 1 });
});

test("a purchase that hasn't arrived yet changes neither the value of the stock nor the next units to be sold", () => {
  const { account } = open();
  const sku = bestSellers(account).find((it) => account.stock(it).left.length > 1)!;
  const { value, left } = account.stock(sku);
  account.addLots([lot(sku.sku, account.today, 1000, 1)]);
  expect(account.stock(sku)).toMatchObject({ value, lot: { landed: 1 } });
  expect(account.stock(sku).left.slice(0, -1)).toEqual(left);
});

test("an uploaded sale only reduces the stock on days without data from Amazon", () => {
  const { account, workspace, pass } = open();
  const sku = bestSellers(account)[0]!;
  const held = sku.available;
  const upload = (day: number) => {
    const line = charge("", day, { kind: "sale", sku: sku.sku, units: 2, amount: 4000 });
    account.importLines([{ ...line, key: `${lineKey("7", "Principal", line)} 1` }]);
  };
  upload(account.today - 300);
  expect(sku.available).toBe(held);
  workspace.mode = "setup";
  accountOf(workspace);
  pass(5);
  upload(account.today - 2);
  expect(sku.available).toBe(held - 2);
});

test("importing the same lines again adds nothing", () => {
  const { account } = open();
  const day = account.postedThrough;
  const [known] = account.orders(day, day);
  const { sku } = bestSellers(account)[0]!;
  const sale = { kind: "sale", sku, units: 1, amount: 2000, referral: -300 } as const;
  const lines = [
    charge("fee", day),
    charge("fee", day),
    charge("known", day, { ...sale, order: known!.id }),
    charge("other", day, { ...sale, order: "902-1234567-7654321" }),
  ];
  const before = figuresOf(ever(account));
  expect([account.importLines(lines), account.importLines(lines)]).toEqual([2, 0]);
  expect(figuresOf(ever(account))).toMatchObject({ posted: before.posted + 466, orders: before.orders + 1 });
  expect(account.order("902-1234567-7654321")).toMatchObject({ day, total: 2000 });
});

test("finds an order by its Amazon ID, but only in its own workspace", () => {
  const { account, service } = open();
  const orders = account.orders(account.today - 45, account.today);
  expect(new Set(orders.map(({ id }) => id)).size).toBe(orders.length);
  for (const order of orders.filter((it, i) => it.refunded || i % 50 === 0)) {
    expect(order.id).toMatch(/^\d{3}-\d{7}-\d{7}$/);
    expect(account.calendar.dayAt(order.at)).toBe(order.day);
    expect(account.order(order.id)).toEqual(order);
  }
  expect(open("demo", service).account.order(orders[0]!.id)).toBeUndefined();
  expect(account.order("nonsense")).toBeUndefined();
});

test("the workspace's own offer gets the Buy Box if it's the cheapest", () => {
  const { account, workspace, service } = open();
  const { world } = workspace;
  const sku = bestSellers(account).find(({ product }) => service.world.offers(product!).length > 0)!;
  const product = sku.product!;
  const theirs = service.world.market(product).price!;
  const buyBox = () => {
    const offers = world.offers(product);
    const [holder, ...more] = offers.filter((it) => it.buyBox);
    expect(more).toEqual([]);
    expect(world.market(product)).toMatchObject({ price: holder!.price, offerCount: offers.length });
    expect(world.history(product.asin, 5).at(-1)).toEqual(world.market(product));
    return [holder!.price, holder!.seller.id === sellerIdOf(workspace), offers.length];
  };
  const others = service.world.offers(product).length;
  account.setPrices(sku, { price: 101 });
  expect(buyBox()).toEqual([1.01, true, others + 1]);
  account.setPrices(sku, { price: 99_999 });
  expect(buyBox()).toEqual([theirs, false, others + 1]);
  account.remove(sku);
  expect(buyBox()).toEqual([theirs, false, others]);
});

test("past prices of the workspace's own offer don't change, even after a restart", () => {
  const { account, workspace, service, pass, restart } = open();
  const sku = bestSellers(account).find((it) => it.available > (20 * account.pace(it).units90) / 90)!;
  const product = sku.product!;
  const then = service.clock.now();
  account.setPrices(sku, { price: 101 });
  const seen = workspace.world.market(product);
  pass(1);
  account.setPrices(sku, { price: 99_999 });
  pass(2);
  for (const { world } of [workspace, restart().workspace]) {
    expect(world.history(product.asin, 4)[0]).toEqual({ ...seen, price: 1.01 });
    expect(world.price(product, then)).toBe(1.01);
    expect(world.price(product, then + DAY)).not.toBe(1.01);
  }
});

test("the sample data contains every state that a page can show, year after year", () => {
  const { account, pass } = open();
  for (let round = 0; round < 4; round++, pass(250)) {
    const figures = (sku: Sku) =>
      figuresOf(account.total(account.today - 90, account.today, (it) => it === sku));
    const share = (holds: (sku: Sku) => unknown) => account.skus.filter(holds).length / account.skus.length;
    expect(figures(told(account, "losing")).posted).toBeLessThan(0);
    expect(figures(told(account, "used-up")).withoutCost).toBeGreaterThan(0);
    expect(told(account, "used-up").lots).not.toEqual([]);
    expect(told(account, "removed").offer!.removed).toBeLessThan(account.today);
    const daysLeft = (sku: Sku) => sku.available / (account.pace(sku).perDay ?? 0);
    const shares = [
      share((sku) => daysLeft(sku) === 0),
      share((sku) => daysLeft(sku) < 30),
      share((sku) => account.ages(sku).some(({ days }) => days > 365)),
      share((sku) => sku.inbound),
      share((sku) => sku.channel === "FBM"),
    ];
    expect(Math.min(...shares)).toBeGreaterThan(0);
    expect(Math.max(...shares)).toBeLessThan(0.4);
    const days = account.daily(account.postedThrough - 89, account.postedThrough).map(figuresOf);
    expect(days.filter(({ profit }) => profit !== null).length).toBeGreaterThan(55);
    const { partialProfit, revenue } = figuresOf(addUp(days));
    expect(partialProfit / revenue).toBeGreaterThan(0.08);
  }
});

test("a workspace without Amazon only has buy costs, and keeps them when Amazon is connected and disconnected", () => {
  const business = open("setup");
  const { account, workspace } = business;
  account.addLots([lot("MINE", account.today, 3, 250)]);
  expect([account.skus.length, account.postedSince, ever(account).lines]).toEqual([1, null, 0]);
  workspace.mode = "live";
  const { revenue } = ever(accountOf(workspace));
  expect(revenue).toBeGreaterThan(0);
  workspace.mode = "setup";
  const again = business.restart().account;
  expect([ever(again).revenue, again.sku("MINE")!.lots.length]).toEqual([revenue, 1]);
});

test("a disconnected Amazon account provides nothing new, and reconnecting adds what was missed", () => {
  const business = open();
  const { account, workspace, pass } = business;
  const [left, posted] = [account.today, account.postedThrough];
  workspace.mode = "setup";
  accountOf(workspace);
  pass(20);
  const told = (it: Account) => [
    it.orders(left, it.today).length,
    it.pendingOrders(Infinity).length,
    it.postedThrough,
  ];
  expect(told(account)).toEqual([0, 0, posted]);
  expect(account.pace(bestSellers(account)[0]!).units3).toBeGreaterThan(0);

  account.importLines([charge("uploaded", left + 5)]);
  expect([told(account), told(business.restart().account)]).toEqual(Array(2).fill([0, 0, left + 5]));
  workspace.mode = "live";
  const { account: never, pass: passNever } = open();
  passNever(20);
  never.importLines([charge("uploaded", left + 5)]);
  expect(ever(accountOf(workspace))).toEqual(ever(never));
});

test("a new offer gets its share of the product's sales", () => {
  const { account, workspace, pass } = open();
  const { world } = workspace;
  const wanted = world.products
    .filter(({ asin }) => account.skusOf(asin).length === 0)
    .map((product) => ({ asin: product.asin, ...world.market(product) }))
    .sort((a, b) => b.monthlySales - a.monthlySales)[0]!;
  const price = Math.round(wanted.price! * 100) - 10;
  const offer = { sku: "NEW", asin: wanted.asin, channel: "FBM", condition: "new_new" } as const;
  const sku = account.list({ ...offer, price, quantity: 100_000 });
  pass(31);
  const share = wanted.monthlySales / (wanted.offerCount + 1);
  expect(100_000 - sku.available).toBeGreaterThan(share / 3);
  expect(100_000 - sku.available).toBeLessThan(share * 3);
});

test("sales from uploaded reports don't inflate the pace of a SKU that was just listed", () => {
  const { account, workspace, pass } = open();
  const { asin } = workspace.world.products.find((it) => account.skusOf(it.asin).length === 0)!;
  const sold = Array.from({ length: 60 }, (_, i) => ({
    ...charge(`sold ${i}`, account.today - 70 + i),
    kind: "sale" as const,
    sku: "NEW",
    order: `elsewhere ${i}`,
    units: 1,
    amount: 2000,
  }));
  account.importLines(sold);
  account.list({ sku: "NEW", asin, channel: "FBM", condition: "new_new", price: 900_000, quantity: 9 });
  pass(2);
  expect(account.pace(account.sku("NEW")!).units90).toBeGreaterThan(50);
  expect(account.pace(account.sku("NEW")!).perDay).toBeLessThan(2);
});

test("a product that nobody else offers right now sells as well as it did with other sellers", () => {
  const { account, workspace, pass } = open();
  const { world } = workspace;
  const monthAgo = workspace.clock.now() - 30 * DAY;
  const [wanted] = world.products
    .filter((it) => account.skusOf(it.asin).length === 0 && world.market(it).offerCount === 0)
    .map((product) => ({ asin: product.asin, ...world.market(product, monthAgo) }))
    .sort((a, b) => b.monthlySales - a.monthlySales);
  const offer = { sku: "NEW", asin: wanted!.asin, channel: "FBM", condition: "new_new" } as const;
  const sku = account.list({ ...offer, price: 500, quantity: 10_000 });
  pass(31);
  expect(10_000 - sku.available).toBeGreaterThan(wanted!.monthlySales / (wanted!.offerCount + 1) / 3);
});

test("a product that is already offered abroad sells at home too", () => {
  const { account, pass } = open();
  const { asin, condition } = account.skus.find((sku) => sku.story === "abroad")!;
  const sku = account.list({
    sku: "HOME",
    asin: asin!,
    channel: "FBM",
    condition,
    price: 500,
    quantity: 1000,
  });
  pass(90);
  expect(sku.available).toBeLessThan(1000);
});

test("if Amazon was never connected, money is known up to the last uploaded report", () => {
  const { account, pass } = open("setup");
  const last = account.today - 1;
  account.importLines([charge("uploaded", last)]);
  expect(account.postedThrough).toBe(last);
  pass(20);
  expect(account.postedThrough).toBe(last);
});

test.each([
  ["live", "2026-03-07"],
  ["quiet", "2026-02-28"],
] as const)("in the %s workspace, money is known up to %s and orders up to yesterday", (sample, last) => {
  const { account } = open(sample);
  const { today } = account;
  const posted = account.daily(today - 14, today).findLastIndex(({ lines }) => lines > 0);
  expect([today - 14 + posted, account.orders(today - 3, today)[0]!.day].map(dayText)).toEqual([
    last,
    "2026-03-09",
  ]);
});

test.each([
  ["2026-03-07", "live", "2026-03-08T07:59:59.000Z"],
  ["2026-03-08", "live", "2026-03-09T06:59:59.000Z"],
  ["2026-10-31", "live", "2026-11-01T06:59:59.000Z"],
  ["2026-11-01", "live", "2026-11-02T07:59:59.000Z"],
  ["2026-03-28", "europe", "2026-03-28T22:59:59.000Z"],
  ["2026-03-29", "europe", "2026-03-29T21:59:59.000Z"],
  ["2026-10-25", "europe", "2026-10-25T22:59:59.000Z"],
] as const)("the day %s ends in the %s workspace at %s", (text, sample, end) => {
  const day = parseDay(text);
  const { endOf, dayAt } = calendarOf({ marketplace: WORKSPACES[sample].marketplace ?? US });
  expect([endOf(day), dayAt(endOf(day)), dayAt(endOf(day) + 1000)]).toEqual([Date.parse(end), day, day + 1]);
});
