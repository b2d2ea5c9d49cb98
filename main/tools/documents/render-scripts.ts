/** The scripts that turn pages, photos and video frames into pictures. They run in the jail. */
import ENCODE_PY from "./encode.py?raw";
import image from "./image.py?raw";
import raster from "./raster.py?raw";

export { ENCODE_PY };
export const RASTER_PY = `${ENCODE_PY}\n${raster}`;
export const IMAGE_PY = `${ENCODE_PY}\n${image}`;

/** The longest side of a picture that is shown to the model. */
export const VIEW_MAX_SIDE_PX = 1568;
export const VIEW_MAX_IMAGE_BYTES = 3_750_000;
