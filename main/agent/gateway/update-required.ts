/** The gateway's answer to a build that is too old for it. */
export const CLIENT_UPDATE_REQUIRED_STATUS = 426;

export type ClientUpdateRequired = { minVersion?: string; message?: string };

export function parseClientUpdateRequiredBody(body: string): ClientUpdateRequired {
  try {
    const { minVersion, message } = JSON.parse(body).error;
    return { ...(typeof minVersion === "string" && { minVersion }), ...(typeof message === "string" && { message }) };
  } catch {
    return {};
  }
}
