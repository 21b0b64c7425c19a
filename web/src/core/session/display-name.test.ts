/*
 * Checks the naming rules with tables of inputs and results: which names can be shown, which typed
 * names are refused, what an email address reveals, and how these combine into the account's label
 * and initials.
 */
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

// The token of 16 characters just reaches the minimum length for an ID. The surname is longer, but
// has no digit, so it is kept.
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

// Unlike above, a tab is refused here, because the raw text is checked. Twenty repeats make 79
// characters once trimmed, and " cd" raises that to 82, over the limit of 80.
test.each([
  ["Ada\tLovelace", "Use letters, spaces and punctuation only."],
  ["   ", "Enter your name."],
  ["a b ".repeat(20), null],
  [`${"a b ".repeat(20)}cd`, "Use 80 characters or fewer."],
  ["ada@example.com", "Enter the name people know you by, not an email address or an ID."],
  ["Ada", null],
])("shows the right message for the typed name %j: %j", (text, message) =>
  expect(displayNameError(text)).toBe(message),
);

// In "j.r.smith+shop", the tag is cut off and single letters are dropped, which leaves "Smith".
// The last input has no @, so nothing is guessed.
test.each([
  ["jane.doe42@example.com", "Jane Doe"],
  ["j.r.smith+shop@example.com", "Smith"],
  ["élodie_o'neill@example.com", "Élodie O'neill"],
  ["info@example.com", null],
  ["user_2abc99xyz@example.com", null],
  ["jane.doe", null],
])("guesses the name for %s: %j", (email, name) => expect(nameFromEmail(email)).toBe(name));

describe("the name of the account", () => {
  const session = { email: "jane.doe@example.com", name: "Jane" };

  // With an empty name, the label falls back to the email address, but the initials come from the
  // name guessed from it: "Jane Doe" gives "JD".
  test.each([
    ["has the name that the service returns", { me: { display_name: "J. Doe" }, session }, "J. Doe", "JD"],
    [
      "ignores the session's name if the service returns an empty one",
      { me: { display_name: null }, session },
      session.email,
      "JD",
    ],
    ["uses the session's name if an older service returns none", { me: {}, session }, "Jane", "J"],
    [
      "hides an email address that can't receive emails",
      { me: { email: "x1@relay.invalid" } },
      "Your account",
      "?",
    ],
    ["has initials in upper case", { me: { display_name: "élan zola" } }, "élan zola", "ÉZ"],
  ])("%s", (_, person, label, initials) => {
    expect(accountLabelOf(person)).toBe(label);
    expect(initialsOf(person)).toBe(initials);
  });

  test("has no name only if the service says so", () => {
    // A name that looks like an ID counts as rejected, whereas a missing field doesn't.
    expect(hasRejectedDisplayName({ me: { display_name: "user_2abc99xyz" } })).toBe(true);
    expect(hasRejectedDisplayName({ me: {} })).toBe(false);
    expect(displayNameOf({ me: {}, session })).toBe("Jane");
  });
});
