/** What runs by itself each night: erasing, billing of storage, counts, and the reminder of unconfirmed deadlines. */
import { cronJobs } from "convex/server";
import { internal } from "./_generated/api";
import { KEYS_VERSION } from "./lib/conflicts/nameKeys";

/** Work that nobody asks for; the hours are those of a quiet night in the United States. */
const crons = cronJobs();
crons.daily("erase what was deleted 30 days ago", { hourUTC: 8, minuteUTC: 10 }, internal.retention.erase, {});
crons.daily("erase uploads that nobody used", { hourUTC: 8, minuteUTC: 20 }, internal.retention.eraseUnusedUploads, {});
crons.daily("end invitations that lead nowhere", { hourUTC: 8, minuteUTC: 30 }, internal.projectInvites.endDead, {});
crons.daily("check the directories of parties", { hourUTC: 8, minuteUTC: 40 }, internal.partyHygiene.nightly, {});
crons.daily("charge for what is stored", { hourUTC: 9, minuteUTC: 10 }, internal.usage.chargeStorage, {});
crons.daily("count what firms see on Today", { hourUTC: 9, minuteUTC: 40 }, internal.firmCounts.nightly, {});
/** Before the first offices open. */
crons.daily("remind of unconfirmed deadlines", { hourUTC: 11, minuteUTC: 0 }, internal.mail.deadlineDigests, {});
/** An interval begins with the deployment: what an older version stored gets its new fields right after the update. */
crons.interval("give places on teams their firm", { hours: 24 }, internal.firmOfPlaces.fill, { table: "matterTeam" });
crons.interval("give parties' places their firm", { hours: 24 }, internal.firmOfPlaces.fill, {
  table: "matterParties",
});
crons.interval("give web searches their firm", { hours: 24 }, internal.firmOfPlaces.fill, { table: "investigations" });
// Under a new name it begins anew: after an update that files them otherwise, checks would read everybody for a day.
crons.interval(`file people's names, version ${KEYS_VERSION}`, { hours: 24 }, internal.filedNames.fill, {});
crons.interval("note where papers lie on disks", { hours: 24 }, internal.placesOnDisk.fill, {});
crons.interval("judge versions of files anew", { hours: 24 }, internal.versionPairs.judge, {});
crons.interval("sum up what matters have cost", { hours: 24 }, internal.usage.sumUpMonths, {});
export default crons;
