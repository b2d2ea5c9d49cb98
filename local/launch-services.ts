/** The process of the local services. It tells the launcher its addresses, then that it has started, and ends with it. */
import { StartError, startServices } from "./services";
import { startStorageThread } from "./services/storage/thread";

async function run(data = process.argv[2]): Promise<void> {
  if (!data) throw new Error("Name the folder for the services' data.");
  // The firm's records are for the account that started this, whatever the system allows others by default.
  process.umask(0o077);
  const services = await startServices({
    data,
    startStorage: startStorageThread,
    onAddresses: (addresses) => process.send?.(addresses),
  }).catch((error) => {
    if (!(error instanceof StartError)) throw error;
    console.error(error.message);
    process.exit(1);
  });
  process.send?.("started");

  let isStopping = false;
  const stop = async () => {
    if (isStopping) return;
    isStopping = true;
    await services.stop();
    process.exit(0);
  };
  process.on("disconnect", stop);
  process.on("SIGTERM", stop);
  process.on("SIGINT", stop);
}

void run();
