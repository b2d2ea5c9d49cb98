/**
 * In which forms sound and video are opened, as options for ffmpeg and ffprobe: only those that are one file. A playlist
 * under the name of a recording would have others of this computer written down.
 */
const FORMS =
  "aac,ac3,aiff,amr,ape,asf,au,avi,caf,dss,dts,dv,eac3,flac,flv,gsm,matroska,mov,mp3,mpeg,mpegts,mpegvideo,mxf,ogg,rm,tta,voc,w64,wav,wv";

export const AS_ONE_FILE = ["-format_whitelist", FORMS] as const;
