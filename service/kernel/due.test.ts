/*
 * Tests scheduled tasks, routines, jobs and switches against a running test service. Time passes
 * through control.advance instead of waiting, and the work writes into a diary that is part of the
 * workspace's state. The task, routine and job are defined once for the whole file, because a
 * second task with the same name would throw.
 */
import { expect, test } from "vitest";
import { testService } from "../testing.ts";
import { HOUR, MINUTE, SECOND } from "./clock.ts";
import { defineRoutine, defineTask, runDueTasks } from "./due.ts";
import { defineJob } from "./jobs.ts";
import { defineState } from "./state.ts";
import { sendToAmazon } from "./switches.ts";
import type { Workspace } from "./workspace.ts";

const { fetchBody, sendRequest, control, getWorkspace } = testService();

const getDiary = defineState("test.diary", (_: Workspace): string[] => []);
/**
 * Writes the clock's hour and minute. While due work runs, that's the time it was planned for, not
 * the time at which it's caught up.
 */
const writeEntry = (own: Workspace, text: string) =>
  getDiary(own).push(`${own.clock.isoNow().slice(11, 16)} ${text}`);
const scheduleReminder = defineTask("test.remind", writeEntry);
defineRoutine("test.hourly", { every: HOUR, maxMissedRuns: 3 }, (own) => writeEntry(own, "hourly"));
/**
 * The job's result is what push returns, the diary's new length. That's the 1 expected below.
 */
const startCount = defineJob("test.count", 5 * SECOND, ({ workspace }, text: string) =>
  getDiary(workspace).push(text),
);

test("catches up on due tasks once and in order, but only on a routine's last turns", () => {
  // Stores the current hour as the routine's last run. Without a stored run, a routine starts at
  // the current hour and has nothing to make up for.
  runDueTasks(getWorkspace());
  const now = getWorkspace().clock.now();
  scheduleReminder(getWorkspace(), now + 270 * MINUTE, "late");
  scheduleReminder(getWorkspace(), now + 10 * MINUTE, "early");
  scheduleReminder(getWorkspace(), now + 6 * HOUR, "not yet");
  control.restart();
  control.advance(5 * HOUR);
  runDueTasks(getWorkspace());
  // The second call must add nothing, since finished tasks have left the schedule.
  runDueTasks(getWorkspace());
  // From 12:00 to 17:00, five hourly runs were missed. With maxMissedRuns at 3, those of 13:00 and
  // 14:00 are dropped.
  expect(getDiary(getWorkspace())).toEqual([
    "12:10 early",
    "15:00 hourly",
    "16:00 hourly",
    "16:30 late",
    "17:00 hourly",
  ]);
});

test("a job survives a restart, and starting it again with the same key returns the running job", async () => {
  // Fetches the workspace on each call, because a restart replaces the service and its workspaces.
  const start = async () => {
    const [user] = getWorkspace().users.values();
    const by = { workspace: getWorkspace(), user: user!, now: getWorkspace().clock.now() };
    return (await startCount(by, "done", { key: "one" }).json()).job_id;
  };
  const id = await start();
  control.restart();
  expect(await start()).toBe(id);
  expect(await fetchBody(`GET /jobs/${id}`)).toEqual({ job_id: id, status: "running" });
  control.advance(5 * SECOND);
  expect(await fetchBody(`GET /jobs/${id}`)).toMatchObject({ status: "succeeded", result: 1 });
  // The key only holds while the job is running, so now it starts a new one.
  expect(await start()).not.toBe(id);
});

test("a job fails if its work refuses, or if the switch says so", async () => {
  const check = async (where: "live" | "setup") =>
    (await sendRequest("POST /integrations/amazon_spapi/check", { in: where })).status;
  expect([await check("live"), await check("setup")]).toEqual([200, 424]);
  control.flip({ jobs: "failing" });
  expect(await check("live")).toBe(424);
});

test("Amazon's outcomes follow the order set by the switch, and the last one stays", () => {
  const send = () => sendToAmazon(getWorkspace(), "Pricing");
  expect(send()).toBe("accepted");
  control.flip({ amazon: ["unknown", "throttled", "refused"] });
  expect(send()).toBe("unknown");
  // The throttled outcome is thrown, unlike the others, and still uses up its position in the
  // list.
  expect(send).toThrow(expect.objectContaining({ status: 429 }));
  expect([send(), send()]).toEqual(["refused", "refused"]);
});
