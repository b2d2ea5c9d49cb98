/** What a new chat of the desk shows until its first question: a welcome, and tiles that begin a letter or a memo. */
import { Icon } from "../../kit";
import { useSay } from "../../platform/firm";
import { SHORTCUT_TILES } from "./shortcut-tiles";

/**
 * Picking a tile hands its text to onPickTile and does nothing else; whether that text fills the
 * draft or is sent at once is up to the owner. The tiles come from SHORTCUT_TILES in their given
 * order, and their ids must differ because they serve as keys.
 */
export const DeskLanding = ({ onPickTile }: { onPickTile: (text: string) => void }) => {
  // The heading and the introduction pass through say, while tile labels and hints are shown just
  // as SHORTCUT_TILES holds them.
  const say = useSay();
  return (
    <div className="@container mx-auto grid min-h-full thread-width content-center gap-6 py-8">
      <div>
        <span className="mb-4 grid size-11 place-items-center rounded-card border border-line bg-surface text-action">
          <Icon name="desk" />
        </span>
        <h1 className="text-title font-semibold">{say("Every question in your practice — answered")}</h1>
        <p className="mt-1 max-w-[36rem] text-read text-soft">
          {say(
            "Research, letters, memos, drafts — real Tolvo work product with no client and no matter. Private to you; move a chat to a matter when it becomes real work.",
          )}
        </p>
      </div>
      <div className="grid gap-2 @lg:grid-cols-2">
        {SHORTCUT_TILES.map(({ id, label, hint, text }) => (
          <button
            key={id}
            type="button"
            onClick={() => onPickTile(text)}
            className="rounded-card border border-line bg-surface px-4 py-3 text-left transition-colors duration-(--fast) hover:border-line-field"
          >
            <span className="block font-semibold">{label}</span>
            <span className="block text-ui text-muted">{hint}</span>
          </button>
        ))}
      </div>
    </div>
  );
};
