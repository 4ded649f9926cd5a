export { gunzipSync, inflateSync as inflateRawSync } from 'fflate';
