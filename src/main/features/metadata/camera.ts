/** The camera's name; many models repeat the make. */
export function cameraName(make: string, model: string): string {
  if (!model || !make || model.toLowerCase().startsWith(make.toLowerCase())) return model || make;
  return `${make} ${model}`;
}
