/** Says which e-mails somebody gets, as long as notifications can't be chosen. */
import { OneSetting } from "./one-setting";

export const NotificationsSection = () => (
  <OneSetting title="Notifications" about="Soon">
    Email and in-app notification preferences are coming soon. For now you'll only get sign-in emails, explicit
    invitations and the daily deadline digest, which is switched on and off in My Profile.
  </OneSetting>
);
