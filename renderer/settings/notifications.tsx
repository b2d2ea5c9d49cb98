/** Says which e-mails somebody gets, as long as notifications can't be chosen. */
import { OneSetting } from "./one-setting";

export const NotificationsSection = () => (
  <OneSetting title="Notifications" about="Soon">
    Email and in-app notification preferences are coming soon, alongside the daily digest. For now you'll only get
    sign-in emails and explicit invitations.
    <span className="mt-2 block">The daily deadline digest is switched on and off in My Profile.</span>
  </OneSetting>
);
