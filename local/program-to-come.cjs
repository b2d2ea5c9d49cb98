/**
 * A program of a start before it knows what it runs. Node takes as long to begin as `npm start` to see whether
 * something has to be built, so both happen at once; then the launcher names the program and its environment.
 */
// Something that was loaded earlier may have let go of the channel, which alone keeps this alive.
process.channel.ref();
process.once("message", ({ env, file, args }) => {
  process.channel.unref();
  for (const name of Object.keys(process.env)) if (!(name in env)) delete process.env[name];
  Object.assign(process.env, env);
  process.argv = [process.execPath, file, ...args];
  require(file);
});
