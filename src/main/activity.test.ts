/*
 * Feeds the tracker with started tasks and service responses, and reads the busy reason after each
 * step. Jobs are only known from responses: a 202 to a write starts one, and a poll with a final
 * status ends it.
 */
import { expect, test } from "vitest";
import { ActivityTracker } from "./activity.ts";

const JOB = "0b8f5d0e-1c2d-4e3f-8a9b-0c1d2e3f4a5b";
const POLL = `http://127.0.0.1:8000/api/v1/jobs/${JOB}?wait=1`;
const encodeJson = (value: unknown) => new TextEncoder().encode(JSON.stringify(value));

test("names the most important task that is running, until all have ended", () => {
  const activity = new ActivityTracker();
  const endWrite = activity.begin("request");
  // This write ends at once. The count goes from 1 to 2 and back, so the first write still counts.
  activity.begin("request")();
  const endUpload = activity.begin("upload");
  activity.observe("POST", "http://127.0.0.1:8000/api/v1/leads/import", 202, encodeJson({ job_id: JOB }));

  expect(activity.getBusyReason()).toBe("An upload is still running.");
  endUpload();
  // A second call must change nothing, or the upload count would drop to -1.
  endUpload();
  expect(activity.getBusyReason()).toBe("An import or sync is still running.");
  activity.observe("GET", POLL, 200, encodeJson({ status: "running" }));
  expect(activity.getBusyReason()).toBe("An import or sync is still running.");
  activity.observe("GET", POLL, 200, encodeJson({ status: "failed" }));
  expect(activity.getBusyReason()).toBe("A change is being saved.");
  endWrite();
  expect(activity.getBusyReason()).toBeNull();
});

test("stops counting a job after 20 minutes if nobody polls it", () => {
  let now = 0;
  const activity = new ActivityTracker(() => now);
  activity.observe("POST", "/api/v1/sync", 202, encodeJson({ job_id: JOB }));
  now = 20 * 60_000;
  // The limit itself still counts as running. One millisecond later, the job is dropped.
  expect(activity.getBusyReason()).not.toBeNull();
  now++;
  expect(activity.getBusyReason()).toBeNull();
});

test("ignores responses without a job", () => {
  const activity = new ActivityTracker();
  activity.observe("POST", "/api/v1/sync", 202, new TextEncoder().encode("accepted"));
  activity.observe("POST", "/api/v1/sync", 202, encodeJson(null));
  activity.observe("GET", "/api/v1/sync", 202, encodeJson({ job_id: JOB }));
  // Each of these responses misses one condition: valid JSON, an object, a method other than GET,
  // or status 202.
  activity.observe("POST", "/api/v1/sync", 200, encodeJson({ job_id: JOB }));
  expect(activity.getBusyReason()).toBeNull();
});
