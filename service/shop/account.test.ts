/*
 * Checks the account record of a sample workspace by reaching the same number in independent ways,
 * for example from daily sums, postings, settlements and orders. openAccount creates a service at
 * a fixed time, so two calls give identical accounts that can be compared after only one was
 * changed. The account is updated in place, but only when getAccount runs, so a test has to call
 * it after moving the clock or changing the mode. pass does this for the clock. Prices, costs and
 * fees are in cents, which is why sums are compared exactly.
 */
import { expect, test } from "vitest";
import { DAY } from "#service/kernel/clock.ts";
import { createRandom } from "#service/kernel/random.ts";
import { US_MARKETPLACE } from "#service/kernel/samples.ts";
import { createService, type Service, serializeState, WORKSPACES } from "#service/kernel/service.ts";
import { type Account, getAccount } from "./account.ts";
import { createLineKey, type ImportedLine } from "./changes.ts";
import { FIRST_DAY, formatDay, getCalendar, parseDay } from "./days.ts";
import { getSellerId } from "./offers.ts";
import { isListed, type Sku, type Story } from "./sku.ts";
import { addSums, calculateFigures, type Sums } from "./sums.ts";

const NOW = "2026-03-10T18:00:00Z";

/**
 * Pass an existing service to open another of its workspaces. Otherwise each call gets a service
 * of its own, and changes in one don't reach the other.
 */
function openAccount(
  sample: keyof typeof WORKSPACES = "live",
  service: Service = createService({ clock: NOW }),
) {
  const workspace = service.workspaces.get(WORKSPACES[sample].id)!;
  // Moves the clock in one step, however many days that is. getAccount then brings the record up
  // to date, so account objects that a test already holds show the new days.
  const pass = (days: number) => {
    service.clock.advance(days * DAY);
    getAccount(workspace);
  };
  // Starts a second service from the serialized state, at the same time on the clock. The map is
  // copied, so the old service and its account stay usable for comparison.
  const restart = () => {
    serializeState(service, "all");
    return openAccount(
      sample,
      createService({ clock: service.clock.now() }, new Map(service.store.serialized)),
    );
  };
  return { service, workspace, account: getAccount(workspace), pass, restart };
}

const findSkuByStory = (account: Account, story: Story) => account.skus.find((sku) => sku.story === story)!;
/**
 * Without a SKU, the filter is undefined and the total covers the whole account.
 */
const getAllTimeTotal = (account: Account, onlySku?: Sku) =>
  account.getTotal(FIRST_DAY, account.today, onlySku && ((sku) => sku === onlySku));
/**
 * SKUs with a story are left out because they behave in special ways, such as selling at a loss.
 * The stock of more than 5 units leaves something to sell or send.
 */
const findBestSellers = (account: Account) =>
  account.skus
    .filter(isListed)
    .filter((sku) => !sku.story && sku.channel === "FBA" && sku.condition === "new_new" && sku.available > 5)
    .sort((a, b) => account.getSalesPace(b).units90 - account.getSalesPace(a).units90);
const createLot = (sku: string, day: number, units: number, landed: number) => ({
  sku,
  day,
  units,
  landed,
  extra: 0,
  supplier: null,
});
const createFeeLine = (key: string, day: number, rest?: Partial<ImportedLine>): ImportedLine => ({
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
function makeChanges({ account, workspace, pass }: ReturnType<typeof openAccount>) {
  const [first, second] = findBestSellers(account);
  const { asin } = workspace.world.products.find((it) => account.getSkusByAsin(it.asin).length === 0)!;
  account.setPrices(first!, { price: 999, min: null });
  account.setPrices(first!, { price: first!.offer.price + 500, max: undefined });
  account.endListing(second!);
  account.saveListing({ sku: "NEW-1", asin, channel: "FBA", condition: "new_new", price: 1599 });
  const [id] = account.addLots([createLot("NEW-1", account.today, 30, 400)]);
  // Sends 40 units although only 30 are recorded as bought so far. The correction five days later
  // raises the lot to 40.
  const sent = account.sendShipment([{ sku: "NEW-1", units: 40 }]);
  // A cancelled shipment must leave no trace in the stock.
  account.cancelShipment(account.sendShipment([{ sku: first!.name, units: 7 }]));
  account.importLines([createFeeLine("a", account.today - 20)]);
  pass(5);
  // The ID makes this replace the earlier lot, with a new day, number of units and cost, instead
  // of adding a second one.
  account.addLots([{ ...createLot("NEW-1", account.today - 5, 40, 410), id }]);
  // Arrivals are running totals, not additions: 25 now and 38 later mean that 13 more units
  // arrived. Closing the shipment at 38 of 40 turns the other 2 into lost units.
  account.recordArrival(sent, [{ sku: "NEW-1", units: 25 }], { isClosed: false });
  pass(2);
  account.recordArrival(sent, [{ sku: "NEW-1", units: 38 }], { isClosed: true });
  // Several changes on the same day, of the price or the minimum alone, must not disturb each
  // other.
  for (const prices of [{ price: 1299 }, { min: 900 }, { price: 1199 }]) account.setPrices(first!, prices);
  pass(120);
}

test("sums are the same however they are grouped, even after changes and months", () => {
  const business = openAccount();
  const { account } = business;
  // An order with items from two brands counts once in each brand's group, so the groups can add
  // up to more orders than the total. All other sums have to match.
  const withoutOrders = (sums: Sums) => ({ ...sums, orders: 0 });
  // The amount from imported lines has to be passed in, because settlements only pay out what
  // Amazon itself posted.
  const check = ({ uploaded } = { uploaded: 0 }) => {
    const [from, to] = [account.today - 365, account.today];
    const total = account.getTotal(from, to);
    expect(total.revenue).toBeGreaterThan(0);
    // Orders are compared here too, because an order belongs to a single day and can't be counted
    // twice.
    expect(addSums(account.getDailySums(from, to))).toEqual(total);
    for (const getKey of [
      (sku: Sku) => sku.name,
      (sku: Sku) => sku.product?.brand,
      (sku: Sku) => sku.channel,
    ]) {
      expect(withoutOrders(addSums(account.groupSums(from, to, getKey).values()))).toEqual(
        withoutOrders(total),
      );
    }
    const lines = account.getPostings(from, to);
    expect(lines.reduce((sum, it) => sum + it.amount + it.referral + it.fulfilment + it.promotion, 0)).toBe(
      calculateFigures(total).posted,
    );
    // The sum starts with the uploaded amount. After makeChanges this is -1234, the one imported
    // fee, which the record's total contains but no payout does.
    expect(account.getSettlements().reduce((sum, { payout }) => sum + payout, uploaded)).toBe(
      calculateFigures(account.getTotal(FIRST_DAY, account.lastSettledDay)).posted,
    );
    // Later orders exist already but their money isn't posted yet, so the total doesn't include
    // them.
    const orders = account.getOrders(from, account.lastPostedDay).filter(({ cancelled }) => !cancelled);
    expect(orders).toHaveLength(total.orders);
    expect(orders.reduce((sum, order) => sum + order.total, 0)).toBe(total.revenue);
    // Makes sure that the data has orders with several items, or the checks above would miss the
    // difficult case.
    expect(orders.some(({ items }) => items.length > 1)).toBe(true);
  };
  check();
  makeChanges(business);
  check({ uploaded: -1234 });
});

test("charges a month's storage only for units that arrived before it ended", () => {
  const { account, workspace, pass } = openAccount();
  // Without a lag, charges appear on the day they arise, so the test can rely on exact dates.
  workspace.postingLagDays = 0;
  const { asin } = workspace.world.products.find((it) => account.getSkusByAsin(it.asin).length === 0)!;
  const offer = { sku: "NEW-1", asin, condition: "new_new", price: 99_900 };
  account.saveListing({ ...offer, channel: "FBA" });
  const sent = account.sendShipment([{ sku: "NEW-1", units: 40 }]);
  // The 90 days reach back before the start of the test at every call, so no earlier charge can be
  // missed.
  const getStorageCharges = () =>
    account
      .getPostings(account.today - 90, account.today)
      .filter(({ kind, sku }) => kind === "storage" && sku?.name === "NEW-1");
  // The clock goes from March 10 to April 3, so the units arrive after March has ended.
  pass(24);
  account.recordArrival(sent, [{ sku: "NEW-1", units: 40 }], { isClosed: true });
  pass(10);
  // It's April 13 now. March's storage would be charged by now, but no unit was there in March.
  expect(getStorageCharges()).toEqual([]);
  pass(31);
  // On May 14, April has been charged and May hasn't ended, which leaves exactly one charge.
  expect(getStorageCharges()).toHaveLength(1);
});

test("bought units are either sold, held or lost, and the costs add up too if none were lost", () => {
  const business = openAccount();
  const { account, workspace } = business;
  workspace.postingLagDays = 0;
  const switchedSku = account.skus.filter(isListed).find((it) => it.channel === "FBM" && it.available > 0)!;
  // Has to be read before the switch. The seller's own stock isn't sent to Amazon by switching to
  // FBA, so these units leave the offer and are added back in the balance below.
  const atHome = switchedSku.available;
  account.saveListing({
    ...switchedSku,
    sku: switchedSku.name,
    asin: switchedSku.asin!,
    price: switchedSku.offer.price,
    channel: "FBA",
  });
  expect(switchedSku.available).toBe(0);
  makeChanges(business);
  const sold = account.groupSums(FIRST_DAY, account.today, (sku) => sku);
  // The stories "no-cost" and "used-up" have sales without a recorded purchase, so their units
  // can't balance.
  const recorded = account.skus.filter(({ story }) => !["no-cost", "used-up", "unlisted"].includes(story!));
  for (const sku of recorded) {
    const { units = 0, cost = 0, unitsWithoutCost = 0 } = sold.get(sku) ?? {};
    const { totalUnits, value } = account.getStock(sku);
    expect(Math.min(sku.available, sku.reserved, sku.inbound), sku.name).toBeGreaterThanOrEqual(0);
    // Every bought unit has to be in one of these places. For NEW-1, the 40 bought units are the
    // sold ones, those still in stock and the 2 lost ones.
    const all = units + totalUnits + sku.lost + (sku === switchedSku ? atHome : 0);
    expect([all, unitsWithoutCost], sku.name).toEqual([sku.lots.reduce((sum, it) => sum + it.units, 0), 0]);
    // Lost units and units taken home have a cost that appears neither in the sales nor in the
    // value of the stock, so these SKUs are skipped.
    if (!sku.lost && sku !== switchedSku)
      expect(cost + value!).toBe(sku.lots.reduce((sum, it) => sum + it.units * it.landed, 0));
    // Ages cover only the units that can be sold now, not reserved or inbound ones.
    expect(account.getStockAges(sku).reduce((sum, age) => sum + age.units, 0)).toBe(sku.available);
  }
  expect(account.findSku("NEW-1")).toMatchObject({ lost: 2, inbound: 0 });
  expect(sold.get(account.findSku("NEW-1")!)!.units).toBeGreaterThan(0);
});

// The test keeps its own books next to the account: atHome for units that the account can't see,
// and sent for open shipments. Each random change updates both sides, and at the end every bought
// unit has to be found again.
test("loses no unit or cent in a year of random purchases, shipments, corrections and changes between FBA and FBM", () => {
  const { account, workspace, pass, restart } = openAccount();
  workspace.postingLagDays = 0;
  // The fixed seed gives the same changes in every run, so a failure can be repeated.
  const rng = createRandom("a year");
  const products = workspace.world.products.filter(({ asin }) => account.getSkusByAsin(asin).length === 0);
  const own = products.slice(0, 15).map(({ asin, basePrice }) => ({
    name: `OWN-${asin}`,
    offer: { sku: `OWN-${asin}`, asin, condition: "new_new", price: Math.round(basePrice * 70) },
    /** Units that are neither sent nor offered. */
    atHome: 0,
  }));
  const sent: { id: string; of: (typeof own)[number]; units: number; counted: number }[] = [];

  // Reads the state first and then carries out one of eight changes. The units it sends or offers
  // never exceed what is at home, so the books can't go negative.
  function makeRandomChange(it: (typeof own)[number]) {
    const { name, offer } = it;
    const sku = account.findSku(name);
    const offered = sku?.channel === "FBM" ? sku.available : 0;
    const atAmazon = sku?.channel === "FBA" ? sku.available + sku.reserved : 0;
    const units = rng.int(0, it.atHome);
    const [shipment] = rng.sample(sent, 1);
    const purchase = sku && rng.pick(sku.lots);
    rng.pick([
      () => {
        const bought = rng.int(5, 40);
        account.addLots([createLot(name, account.today, bought, rng.int(100, 900))]);
        it.atHome += bought;
      },
      () => purchase && account.addLots([{ ...purchase, sku: name, landed: rng.int(100, 900) }]),
      () => {
        // The quantity replaces the offered stock, so it includes the units already offered.
        // Coming from FBA, the stock at Amazon goes home: with 12 units there and 5 newly offered,
        // atHome grows by 7.
        account.saveListing({ ...offer, channel: "FBM", quantity: offered + units });
        it.atHome += atAmazon - units;
      },
      () => {
        account.saveListing({ ...offer, channel: "FBA" });
        it.atHome += offered;
      },
      () => {
        if (!sku || !isListed(sku)) return;
        account.endListing(sku);
        it.atHome += offered;
      },
      () => {
        sent.push({ id: account.sendShipment([{ sku: name, units }]), of: it, units, counted: 0 });
        it.atHome -= units;
      },
      () => {
        if (!shipment) return;
        const before = shipment.counted;
        // The count can only grow and can't exceed what was sent. It can also stay the same, which
        // is an arrival report without news.
        shipment.counted = rng.int(before, shipment.units);
        // If the SKU has been switched to FBM since it was sent, the arriving units don't become
        // part of its offer. They count as being at home.
        if (account.findSku(shipment.of.name)!.channel === "FBM")
          shipment.of.atHome += shipment.counted - before;
        const isClosed = rng.chance(0.3);
        account.recordArrival(shipment.id, [{ sku: shipment.of.name, units: shipment.counted }], {
          isClosed,
        });
        // Units that weren't counted by now are lost. They must not go home, because the balance
        // adds sku.lost separately.
        if (isClosed) sent.splice(sent.indexOf(shipment), 1);
      },
      () => {
        if (!shipment || rng.chance(0.7)) return;
        account.cancelShipment(shipment.id);
        // Only the units that haven't been counted come back, since the others were booked when
        // they arrived.
        shipment.of.atHome += shipment.units - shipment.counted;
        sent.splice(sent.indexOf(shipment), 1);
      },
    ])();
  }
  // The changes of a day come before the clock moves, so they already affect that day's sales.
  for (let day = 0; day < 365; day++, pass(1)) for (const it of rng.sample(own, 4)) makeRandomChange(it);

  for (const record of [account, restart().account]) {
    // Covers the 365 simulated days and one day before them, so no sale of these SKUs is missing
    // from the comparison.
    const sales = Map.groupBy(
      record.getPostings(record.today - 366, record.today).filter(({ kind }) => kind === "sale"),
      ({ sku }) => sku?.name,
    );
    // Guards against a test that passes because hardly anything was sold.
    expect(own.filter(({ name }) => sales.has(name)).length).toBeGreaterThan(10);
    for (const { name, atHome } of own) {
      const sku = record.findSku(name)!;
      // One entry per bought unit, oldest first. Lots of 2 units at 300 and 1 at 500 become 300,
      // 300, 500.
      const paid = sku.lots.flatMap(({ units, landed }) => Array<number>(units).fill(landed));
      const bought = paid.length;
      const sold = sales.get(name) ?? [];
      // Each sale takes its units from the front, so a sale of 2 has to cost 600 and the next unit
      // 500. This also shortens the array, and the balance below relies on that: what's left is
      // the number of unsold units.
      expect(sold.map(({ cost }) => cost)).toEqual(
        sold.map(({ units }) => paid.splice(0, units).reduce((sum, cost) => sum + cost, 0)),
      );
      expect(bought - paid.length + sku.lost + record.getStock(sku).totalUnits + atHome, name).toBe(bought);
    }
  }
});

test("a restart restores the record, and the next days are the same as without it", () => {
  const business = openAccount();
  makeChanges(business);
  const again = business.restart();
  // Both accounts continue for ten days before they are compared, so this also finds differences
  // in what drives future sales. The added lot shows that new IDs continue from the same point.
  const getState = ({ account, pass }: typeof business) => {
    pass(10);
    return {
      skus: account.skus.map(({ product, ...sku }) => sku),
      days: account.getDailySums(FIRST_DAY, account.today),
      orders: account.getOrders(account.today - 30, account.today).map(({ id }) => id),
      next: account.addLots([createLot("NEW-1", account.today, 1, 1)]),
    };
  };
  expect(getState(again)).toEqual(getState(business));
});

test("a change only affects the sales of its own SKU, and only from that day on", () => {
  // Two separate but identical accounts. Whatever differs after 60 days can only come from the two
  // changes below.
  const [plain, changed] = [openAccount(), openAccount()];
  const [dear, gone] = findBestSellers(changed.account);
  const { today } = plain.account;
  changed.account.setPrices(dear!, { price: dear!.offer.price * 3 });
  changed.account.endListing(gone!);
  const [before, after] = [plain, changed].map(({ account, pass }) => {
    pass(60);
    const since = account.groupSums(today, today + 60, ({ name }) => name);
    // Lists the revenue in the order of account.skus, so that the index of a SKU finds its entry.
    // A SKU without sales gets 0 rather than a gap.
    const revenue = account.skus.map(({ name }) => since.get(name)?.revenue ?? 0);
    return { past: account.getTotal(FIRST_DAY, today - 1), revenue };
  });
  expect(after!.past).toEqual(before!.past);
  expect(
    changed.account.skus.filter(({ index }) => before!.revenue[index] !== after!.revenue[index]),
  ).toEqual([dear!, gone!].sort((a, b) => a.index - b.index));
  expect(after!.revenue[gone!.index]).toBe(0);
  // At three times the price, less than half the revenue means that less than a sixth of the units
  // were sold.
  expect(after!.revenue[dear!.index]).toBeLessThan(before!.revenue[dear!.index]! / 2);
});

test("a sale takes its cost from the oldest lot that isn't dated after it", () => {
  const { account } = openAccount();
  const sku = findSkuByStory(account, "no-cost");
  const { units } = getAllTimeTotal(account, sku);
  expect(calculateFigures(getAllTimeTotal(account, sku))).toMatchObject({
    unitsWithoutCost: units,
    profit: null,
  });

  // Dated three days ahead, this lot can't supply any past sale, and it doesn't give the stock a
  // value yet either.
  account.addLots([createLot(sku.name, account.today + 3, 1000, 900)]);
  expect(getAllTimeTotal(account, sku).unitsWithoutCost).toBe(units);
  expect(account.getStock(sku)).toMatchObject({ value: null, futureLots: 1 });

  // The older lot is added second on purpose, since the day decides and not the order of adding.
  // With 12 units sold, the first 2 cost 100 each and the other 10 cost 300, which makes 3200.
  const [newer] = account.addLots([
    createLot(sku.name, FIRST_DAY, 1000, 300),
    createLot(sku.name, FIRST_DAY - 1, 2, 100),
  ]);
  expect(getAllTimeTotal(account, sku)).toMatchObject({ unitsWithoutCost: 0, cost: 200 + (units - 2) * 300 });

  // Costs aren't fixed at the time of sale. Without the newer lot, all but 2 of the units have no
  // cost again.
  account.removeLot(newer!);
  expect(getAllTimeTotal(account, sku)).toMatchObject({ unitsWithoutCost: units - 2, cost: 200 });
  account.addLots([createLot(sku.name, account.today, 1, 900)]);
  const { totalUnits, ...valued } = account.getStock(sku);
  // Only one of the held units is covered by today's lot. The others are valued at the same 900
  // and counted as estimated.
  expect(valued).toMatchObject({ value: totalUnits * 900, estimatedUnits: totalUnits - 1 });
});

test("a purchase that hasn't arrived yet changes neither the value of the stock nor the next units to be sold", () => {
  const { account } = openAccount();
  const sku = findBestSellers(account).find((it) => account.getStock(it).remainingLots.length > 1)!;
  const { value, remainingLots } = account.getStock(sku);
  // The large number and the cost of 1 cent would change the value visibly if the new lot were
  // counted as stock.
  account.addLots([createLot(sku.name, account.today, 1000, 1)]);
  expect(account.getStock(sku)).toMatchObject({ value, lot: { landed: 1 } });
  // The new lot comes last, so the older ones are still sold first.
  expect(account.getStock(sku).remainingLots.slice(0, -1)).toEqual(remainingLots);
});

test("an uploaded sale only reduces the stock on days without data from Amazon", () => {
  const { account, workspace, pass } = openAccount();
  const sku = findBestSellers(account)[0]!;
  const held = sku.available;
  const upload = (day: number) => {
    const line = createFeeLine("", day, { kind: "sale", sku: sku.name, units: 2, amount: 4000 });
    account.importLines([{ ...line, key: `${createLineKey("7", "Principal", line)} 1` }]);
  };
  // Amazon's data already covers this day, so the stock already reflects its sales and must not be
  // reduced twice.
  upload(account.today - 300);
  expect(sku.available).toBe(held);
  workspace.mode = "setup";
  // The account has to notice the disconnection before the clock moves, or the next days would
  // still get data from Amazon.
  getAccount(workspace);
  pass(5);
  upload(account.today - 2);
  // Nothing else is sold while Amazon is disconnected, so the difference is exactly the 2 uploaded
  // units.
  expect(sku.available).toBe(held - 2);
});

test("importing the same lines again adds nothing", () => {
  const { account } = openAccount();
  const day = account.lastPostedDay;
  const [known] = account.getOrders(day, day);
  const { name } = findBestSellers(account)[0]!;
  const sale = { kind: "sale", sku: name, units: 1, amount: 2000, referral: -300 } as const;
  const lines = [
    createFeeLine("fee", day),
    createFeeLine("fee", day),
    createFeeLine("known", day, { ...sale, order: known!.id }),
    createFeeLine("other", day, { ...sale, order: "902-1234567-7654321" }),
  ];
  const before = calculateFigures(getAllTimeTotal(account));
  // Of the four lines, the second fee repeats a key and the known order is already in the record.
  // That leaves one fee and one sale, which add -1234 + 2000 - 300 = 466.
  expect([account.importLines(lines), account.importLines(lines)]).toEqual([2, 0]);
  expect(calculateFigures(getAllTimeTotal(account))).toMatchObject({
    posted: before.posted + 466,
    orders: before.orders + 1,
  });
  expect(account.findOrder("902-1234567-7654321")).toMatchObject({ day, total: 2000 });
});

test("finds an order by its Amazon ID, but only in its own workspace", () => {
  const { account, service } = openAccount();
  const orders = account.getOrders(account.today - 45, account.today);
  expect(new Set(orders.map(({ id }) => id)).size).toBe(orders.length);
  // Takes all refunded orders but only every 50th of the others.
  for (const order of orders.filter((it, i) => it.refunded || i % 50 === 0)) {
    expect(order.id).toMatch(/^\d{3}-\d{7}-\d{7}$/);
    expect(account.calendar.getDayAt(order.at)).toBe(order.day);
    expect(account.findOrder(order.id)).toEqual(order);
  }
  expect(openAccount("demo", service).account.findOrder(orders[0]!.id)).toBeUndefined();
  expect(account.findOrder("nonsense")).toBeUndefined();
});

test("the workspace's own offer gets the Buy Box if it's the cheapest", () => {
  const { account, workspace, service } = openAccount();
  const { world } = workspace;
  // The service's world has only the offers of other sellers, while the workspace's world adds its
  // own. Comparing the two needs a product that others sell as well.
  const sku = findBestSellers(account).find(({ product }) => service.world.getOffers(product!).length > 0)!;
  const product = sku.product!;
  const theirs = service.world.getMarket(product).price!;
  // Checks that exactly one offer has the Buy Box, and that the market and the latest entry of the
  // history agree with it.
  const getBuyBox = () => {
    const offers = world.getOffers(product);
    const [holder, ...more] = offers.filter((it) => it.buyBox);
    expect(more).toEqual([]);
    expect(world.getMarket(product)).toMatchObject({ price: holder!.price, offerCount: offers.length });
    expect(world.getHistory(product.asin, 5).at(-1)).toEqual(world.getMarket(product));
    return [holder!.price, holder!.seller.id === getSellerId(workspace), offers.length];
  };
  const others = service.world.getOffers(product).length;
  account.setPrices(sku, { price: 101 });
  // The account counts in cents and the world in whole currency units, so 101 becomes 1.01.
  expect(getBuyBox()).toEqual([1.01, true, others + 1]);
  account.setPrices(sku, { price: 99_999 });
  expect(getBuyBox()).toEqual([theirs, false, others + 1]);
  account.endListing(sku);
  expect(getBuyBox()).toEqual([theirs, false, others]);
});

test("past prices of the workspace's own offer don't change, even after a restart", () => {
  const { account, workspace, service, pass, restart } = openAccount();
  // The stock has to last for 20 days at the usual pace, so that the very low price doesn't sell
  // it out. A SKU with 90 sales in 90 days needs more than 20 units.
  const sku = findBestSellers(account).find(
    (it) => it.available > (20 * account.getSalesPace(it).units90) / 90,
  )!;
  const product = sku.product!;
  const then = service.clock.now();
  account.setPrices(sku, { price: 101 });
  const seen = workspace.world.getMarket(product);
  pass(1);
  account.setPrices(sku, { price: 99_999 });
  pass(2);
  for (const { world } of [workspace, restart().workspace]) {
    // Three days have passed, so the first of the four entries belongs to the day of the low
    // price.
    expect(world.getHistory(product.asin, 4)[0]).toEqual({ ...seen, price: 1.01 });
    expect(world.getPrice(product, then)).toBe(1.01);
    expect(world.getPrice(product, then + DAY)).not.toBe(1.01);
  }
});

test("the sample data contains every state that a page can show, year after year", () => {
  const { account, pass } = openAccount();
  // Four rounds start 0, 250, 500 and 750 days after the first, because some states could run out
  // as time passes.
  for (let round = 0; round < 4; round++, pass(250)) {
    const getFigures = (sku: Sku) =>
      calculateFigures(account.getTotal(account.today - 90, account.today, (it) => it === sku));
    const getShare = (holds: (sku: Sku) => unknown) =>
      account.skus.filter(holds).length / account.skus.length;
    expect(getFigures(findSkuByStory(account, "losing")).posted).toBeLessThan(0);
    expect(getFigures(findSkuByStory(account, "used-up")).unitsWithoutCost).toBeGreaterThan(0);
    expect(findSkuByStory(account, "used-up").lots).not.toEqual([]);
    expect(findSkuByStory(account, "removed").offer!.removed).toBeLessThan(account.today);
    // Without a known pace, a SKU in stock gets Infinity. An empty one gets NaN, which fails both
    // comparisons below and so counts in neither share.
    const getDaysLeft = (sku: Sku) => sku.available / (account.getSalesPace(sku).perDay ?? 0);
    const shares = [
      getShare((sku) => getDaysLeft(sku) === 0),
      getShare((sku) => getDaysLeft(sku) < 30),
      getShare((sku) => account.getStockAges(sku).some(({ days }) => days > 365)),
      getShare((sku) => sku.inbound),
      getShare((sku) => sku.channel === "FBM"),
    ];
    // Each state has to occur, but none may cover 40% of the SKUs, or the sample would no longer
    // look like a normal business.
    expect(Math.min(...shares)).toBeGreaterThan(0);
    expect(Math.max(...shares)).toBeLessThan(0.4);
    const days = account
      .getDailySums(account.lastPostedDay - 89, account.lastPostedDay)
      .map(calculateFigures);
    expect(days.filter(({ profit }) => profit !== null).length).toBeGreaterThan(55);
    const { partialProfit, revenue } = calculateFigures(addSums(days));
    expect(partialProfit / revenue).toBeGreaterThan(0.08);
  }
});

test("a workspace without Amazon only has buy costs, and keeps them when Amazon is connected and disconnected", () => {
  const business = openAccount("setup");
  const { account, workspace } = business;
  account.addLots([createLot("MINE", account.today, 3, 250)]);
  expect([account.skus.length, account.firstPostedDay, getAllTimeTotal(account).lines]).toEqual([1, null, 0]);
  workspace.mode = "live";
  const { revenue } = getAllTimeTotal(getAccount(workspace));
  expect(revenue).toBeGreaterThan(0);
  workspace.mode = "setup";
  const again = business.restart().account;
  // Disconnecting keeps both the sales from Amazon and the lot that was entered before, even after
  // a restart.
  expect([getAllTimeTotal(again).revenue, again.findSku("MINE")!.lots.length]).toEqual([revenue, 1]);
});

test("a disconnected Amazon account provides nothing new, and reconnecting adds what was missed", () => {
  const business = openAccount();
  const { account, workspace, pass } = business;
  const [left, posted] = [account.today, account.lastPostedDay];
  workspace.mode = "setup";
  getAccount(workspace);
  pass(20);
  const summarize = (it: Account) => [
    it.getOrders(left, it.today).length,
    it.getPendingOrders(Infinity).length,
    it.lastPostedDay,
  ];
  expect(summarize(account)).toEqual([0, 0, posted]);
  // No orders came in for 20 days, so a pace counted back from today would be 0. It has to count
  // from where the data ends.
  expect(account.getSalesPace(findBestSellers(account)[0]!).units3).toBeGreaterThan(0);

  account.importLines([createFeeLine("uploaded", left + 5)]);
  // The uploaded line extends the known days to its own date, but not up to today.
  expect([summarize(account), summarize(business.restart().account)]).toEqual(
    Array(2).fill([0, 0, left + 5]),
  );
  workspace.mode = "live";
  // A second account that was never disconnected. It gets the same upload, so its totals show what
  // reconnecting has to restore.
  const { account: never, pass: passNever } = openAccount();
  passNever(20);
  never.importLines([createFeeLine("uploaded", left + 5)]);
  expect(getAllTimeTotal(getAccount(workspace))).toEqual(getAllTimeTotal(never));
});

test("a new offer gets its share of the product's sales", () => {
  const { account, workspace, pass } = openAccount();
  const { world } = workspace;
  const wanted = world.products
    .filter(({ asin }) => account.getSkusByAsin(asin).length === 0)
    .map((product) => ({ asin: product.asin, ...world.getMarket(product) }))
    .sort((a, b) => b.monthlySales - a.monthlySales)[0]!;
  const price = Math.round(wanted.price! * 100) - 10;
  const offer = { sku: "NEW", asin: wanted.asin, channel: "FBM", condition: "new_new" } as const;
  // The large quantity means that stock can't limit the sales, and the units sold are simply what
  // is missing from it.
  const sku = account.saveListing({ ...offer, price, quantity: 100_000 });
  pass(31);
  // With 300 monthly sales and 5 other offers, the share is 50 units. Sales are random, so
  // anything from a third to three times that passes.
  const share = wanted.monthlySales / (wanted.offerCount + 1);
  expect(100_000 - sku.available).toBeGreaterThan(share / 3);
  expect(100_000 - sku.available).toBeLessThan(share * 3);
});

test("sales from uploaded reports don't inflate the pace of a SKU that was just listed", () => {
  const { account, workspace, pass } = openAccount();
  const { asin } = workspace.world.products.find((it) => account.getSkusByAsin(it.asin).length === 0)!;
  // One unit a day, from 70 to 11 days ago, all before the SKU is listed.
  const sold = Array.from({ length: 60 }, (_, i) => ({
    ...createFeeLine(`sold ${i}`, account.today - 70 + i),
    kind: "sale" as const,
    sku: "NEW",
    order: `elsewhere ${i}`,
    units: 1,
    amount: 2000,
  }));
  account.importLines(sold);
  account.saveListing({
    sku: "NEW",
    asin,
    channel: "FBM",
    condition: "new_new",
    price: 900_000,
    quantity: 9,
  });
  pass(2);
  expect(account.getSalesPace(account.findSku("NEW")!).units90).toBeGreaterThan(50);
  // The 60 uploaded sales divided by the 2 days since the listing would give 30 a day.
  expect(account.getSalesPace(account.findSku("NEW")!).perDay).toBeLessThan(2);
});

test("a product that nobody else offers right now sells as well as it did with other sellers", () => {
  const { account, workspace, pass } = openAccount();
  const { world } = workspace;
  const monthAgo = workspace.clock.now() - 30 * DAY;
  // Looks for products without any offer now, but ranks them by their sales a month ago, when
  // others may still have sold them.
  const [wanted] = world.products
    .filter((it) => account.getSkusByAsin(it.asin).length === 0 && world.getMarket(it).offerCount === 0)
    .map((product) => ({ asin: product.asin, ...world.getMarket(product, monthAgo) }))
    .sort((a, b) => b.monthlySales - a.monthlySales);
  const offer = { sku: "NEW", asin: wanted!.asin, channel: "FBM", condition: "new_new" } as const;
  const sku = account.saveListing({ ...offer, price: 500, quantity: 10_000 });
  pass(31);
  expect(10_000 - sku.available).toBeGreaterThan(wanted!.monthlySales / (wanted!.offerCount + 1) / 3);
});

test("a product that is already offered abroad sells at home too", () => {
  const { account, pass } = openAccount();
  const { asin, condition } = account.skus.find((sku) => sku.story === "abroad")!;
  const sku = account.saveListing({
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
  const { account, pass } = openAccount("setup");
  const last = account.today - 1;
  account.importLines([createFeeLine("uploaded", last)]);
  expect(account.lastPostedDay).toBe(last);
  pass(20);
  // The date stays where the upload ended and doesn't follow the clock, since no data can arrive
  // by itself.
  expect(account.lastPostedDay).toBe(last);
});

test.each([
  ["live", "2026-03-07"],
  ["quiet", "2026-02-28"],
] as const)("in the %s workspace, money is known up to %s and orders up to yesterday", (sample, last) => {
  const { account } = openAccount(sample);
  const { today } = account;
  // The index counts from 14 days ago, which is February 24. Index 11 is therefore March 7.
  const posted = account.getDailySums(today - 14, today).findLastIndex(({ lines }) => lines > 0);
  // Orders come newest first, so the first one shows how far they reach.
  expect([today - 14 + posted, account.getOrders(today - 3, today)[0]!.day].map(formatDay)).toEqual([
    last,
    "2026-03-09",
  ]);
});

// These days surround the clock changes of 2026. In the US, March 8 has 23 hours and November 1
// has 25, so a day can't be calculated as 24 hours from the one before.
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
  const { endOf, getDayAt } = getCalendar({ marketplace: WORKSPACES[sample].marketplace ?? US_MARKETPLACE });
  // A day ends at its last full second. One second later is already the next day.
  expect([endOf(day), getDayAt(endOf(day)), getDayAt(endOf(day) + 1000)]).toEqual([
    Date.parse(end),
    day,
    day + 1,
  ]);
});
