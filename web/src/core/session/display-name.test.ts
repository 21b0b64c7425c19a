import { describe, expect, test } from "vitest";
import {
  accountLabelOf,
  cleanDisplayName,
  displayNameError,
  displayNameOf,
  hasRejectedDisplayName,
  initialsOf,
  nameFromEmail,
} from "./display-name.ts";

test.each([
  ["  Ada   Lovelace ", "Ada Lovelace"],
  ["Ada\tLovelace", "Ada Lovelace"],
  ["auth0|5f7c", null],
  ["0b5c9f6e-1111-4222-8333-abcdefabcdef", null],
  ["0b5c9f6e111142228333abcdefabcdef", null],
  ["user_2abc99xyz", null],
  ["ada@example.com", null],
  ["a1B2c3D4e5F6g7H8", null],
  ["Wolfeschlegelstein", "Wolfeschlegelstein"],
  ["Ada\u202eecalevoL", null],
  [42, null],
])("the name %j is shown as %j", (value, shown) => expect(cleanDisplayName(value)).toBe(shown));

test.each([
  ["Ada\tLovelace", "Use letters, spaces and punctuation only."],
  ["   ", "Enter your name."],
  ["a b ".repeat(20), null],
  [`${"a b ".repeat(20)}cd`, "Use 80 characters or fewer."],
  ["ada@example.com", "Enter the name people know you by, not an email address or an ID."],
  ["Ada", null],
])("typing %j gives %j", (text, message) => expect(displayNameError(text)).toBe(message));

test.each([
  ["jane.doe42@example.com", "Jane Doe"],
  ["j.r.smith+shop@example.com", "Smith"],
  ["élodie_o'neill@example.com", "Élodie O'neill"],
  ["info@example.com", null],
  ["user_2abc99xyz@example.com", null],
  ["jane.doe", null],
])("%s belongs to %j", (email, name) => expect(nameFromEmail(email)).toBe(name));

describe("the account", () => {
  const session = { email: "jane.doe@example.com", name: "Jane" };

  test.each([
    ["is named by the service first", { me: { display_name: "J. Doe" }, session }, "J. Doe", "JD"],
    [
      "ignores the session's name when the service keeps none",
      { me: { display_name: null }, session },
      session.email,
      "JD",
    ],
    ["takes the session's name from an older service", { me: {}, session }, "Jane", "J"],
    ["hides an address that nobody reads", { me: { email: "x1@relay.invalid" } }, "Your account", "?"],
    ["writes initials in capitals", { me: { display_name: "élan zola" } }, "élan zola", "ÉZ"],
  ])("%s", (_, person, label, initials) => {
    expect(accountLabelOf(person)).toBe(label);
    expect(initialsOf(person)).toBe(initials);
  });

  test("lacks a name only when the service says so", () => {
    expect(hasRejectedDisplayName({ me: { display_name: "user_2abc99xyz" } })).toBe(true);
    expect(hasRejectedDisplayName({ me: {} })).toBe(false);
    expect(displayNameOf({ me: {}, session })).toBe("Jane");
  });
});
