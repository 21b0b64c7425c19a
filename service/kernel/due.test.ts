import { expect, test } from "vitest";
import { testService } from "../testing.ts";
import { HOUR, MINUTE, SECOND } from "./clock.ts";
import { routine, settle, task } from "./due.ts";
import { job } from "./jobs.ts";
import { stateOf } from "./state.ts";
import { sendToAmazon } from "./switches.ts";
import type { Workspace } from "./workspace.ts";

const { ask, call, control, workspace } = testService();

const diary = stateOf("test.diary", (_: Workspace): string[] => []);
const write = (own: Workspace, what: string) => diary(own).push(`${own.clock.iso().slice(11, 16)} ${what}`);
const remind = task("test.remind", write);
routine("test.hourly", { every: HOUR, most: 3 }, (own) => write(own, "hourly"));
const count = job("test.count", 5 * SECOND, ({ workspace }, what: string) => diary(workspace).push(what));

test("catches up on due tasks once and in order, but only on a routine's last turns", () => {
  settle(workspace());
  const now = workspace().clock.now();
  remind(workspace(), now + 270 * MINUTE, "late");
  remind(workspace(), now + 10 * MINUTE, "early");
  remind(workspace(), now + 6 * HOUR, "not yet");
  control.restart();
  control.advance(5 * HOUR);
  settle(workspace());
  settle(workspace());
  expect(diary(workspace())).toEqual([
    "12:10 early",
    "15:00 hourly",
    "16:00 hourly",
    "16:30 late",
    "17:00 hourly",
  ]);
});

test("a job survives a restart, and starting it again with the same key returns the running job", async () => {
  const start = async () => {
    const [user] = workspace().users.values();
    const by = { workspace: workspace(), user: user!, now: workspace().clock.now() };
    return (await count(by, "done", { key: "one" }).json()).job_id;
  };
  const id = await start();
  control.restart();
  expect(await start()).toBe(id);
  expect(await ask(`GET /jobs/${id}`)).toEqual({ job_id: id, status: "running" });
  control.advance(5 * SECOND);
  expect(await ask(`GET /jobs/${id}`)).toMatchObject({ status: "succeeded", result: 1 });
  expect(await start()).not.toBe(id);
});

test("a job fails if its work refuses, or if the switch says so", async () => {
  const check = async (where: "live" | "setup") =>
    (await call("POST /integrations/amazon_spapi/check", undefined, { in: where })).status;
  expect([await check("live"), await check("setup")]).toEqual([200, 424]);
  control.flip({ jobs: "failing" });
  expect(await check("live")).toBe(424);
});

test("Amazon's outcomes follow the order set by the switch, and the last one stays", () => {
  const send = () => sendToAmazon(workspace(), "Pricing");
  expect(send()).toBe("accepted");
  control.flip({ amazon: ["unknown", "throttled", "refused"] });
  expect(send()).toBe("unknown");
  expect(send).toThrow(expect.objectContaining({ status: 429 }));
  expect([send(), send()]).toEqual(["refused", "refused"]);
});
