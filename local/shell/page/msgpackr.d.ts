/** The build for pages whose content policy forbids compiling code; the package declares no types for it. */
declare module "msgpackr/index-no-eval" {
  export { Packr } from "msgpackr";
}
