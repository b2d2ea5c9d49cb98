/*
 * Runs a query string through address parsing and then through the tabs of an edition, and checks
 * the section and billing view that come out.
 */
import { expect, test } from "vitest";
import { editionProfile } from "../../../shared/editions";
import { firstPlace, shownSection, visibleSections } from "./sections";

test.each([
  ["", "firm", "general", "usage"],
  ["tab=usage&section=playbook", "firm", "billing", "usage"],
  ["tab=clients", "firm", "billing", "clients"],
  ["tab=clients", "in_house", "billing", "usage"],
  ["tab=members&section=playbook", "firm", "playbook", "usage"],
  ["section=audit", "firm", "general", "usage"],
  ["section=audit", "in_house", "billing", "usage"],
  ["section=offices", "in_house", "billing", "usage"],
  ["section=billing&view=nothing", "firm", "billing", "usage"],
])("?%s of a %s opens %s, %s", (query, edition, section, view) => {
  // Both steps are needed: for `section=offices` in a legal department, the first returns
  // "offices", and the second falls back to "billing".
  const profile = editionProfile(edition);
  const place = firstPlace(new URLSearchParams(query), profile);
  expect(shownSection(place.section, visibleSections(profile))).toBe(section);
  expect(place.view).toBe(view);
});
