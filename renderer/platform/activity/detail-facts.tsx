import { Fact, Facts } from "../../kit";
import { useSay } from "../firm";
import { activityDetailFacts } from "./activity-words";

/** All that an entry of the activity ledger keeps, name by name. */
export const DetailFacts = (props: { entry: Parameters<typeof activityDetailFacts>[0]; className?: string }) => (
  <Facts className={`grid-cols-1! ${props.className ?? ""}`}>
    {activityDetailFacts(props.entry, useSay()).map(({ k, v, code }) => (
      // "By" stands twice for what the system did.
      <Fact key={`${k} ${v}`} label={k}>
        {code ? <code className="font-mono text-small">{v}</code> : v}
      </Fact>
    ))}
  </Facts>
);
